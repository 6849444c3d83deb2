import { createRouter, createWebHashHistory } from 'vue-router';
import { toast } from '@/lib/feedback';
import { routes } from './routes';

const history = createWebHashHistory();
// With a way back, a mouse's button for it would leave a page together with what is being edited or uploaded there.
history.push = history.replace;

export const router = createRouter({ history, routes });

router.onError(() => toast.error('页面加载失败，请重试'));
