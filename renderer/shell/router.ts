import { createRouter, createWebHashHistory } from 'vue-router';
import { toast } from '@/lib/feedback';
import { routes } from './routes';

export const router = createRouter({ history: createWebHashHistory(), routes });

router.onError(() => toast.error('页面加载失败，请重试'));
