/*
 * Loads the styles, calls the set-up functions for focus and keys, and then mounts the app. The
 * theme comes after the Element Plus style sheets, so that its rules win where specificity is
 * equal.
 */
import ElementPlus from 'element-plus';
import zhCn from 'element-plus/es/locale/lang/zh-cn';
import 'element-plus/dist/index.css';
import 'element-plus/theme-chalk/dark/css-vars.css';
import './theme.css';
import { createPinia } from 'pinia';
import { createApp } from 'vue';
import App from './App.vue';
import { containDoubleClicks } from './lib/doubleClick';
import { keepEnterFromSwitches } from './lib/enterKey';
import { directEscape } from './lib/escapeKey';
import { chooseInitialFocus } from './lib/initialFocus';
import { router } from './shell/router';

chooseInitialFocus();
directEscape();
keepEnterFromSwitches();
containDoubleClicks();
createApp(App).use(createPinia()).use(router).use(ElementPlus, { locale: zhCn }).mount('#app');
