/**
 * Like the panel's own page, it shows the overview only when its storage agrees with the session's cookies, and writes
 * what it knows back into that storage once the panel has answered.
 */
export const panelPage = (hasSession: boolean) => `<!doctype html>
<title>1Panel</title>
<body style="font-family: sans-serif; text-align: center; padding-top: 15vh; background: white">
  <h1></h1>
  <p>这是模拟的 1Panel 面板</p>
  <script>
    const state = JSON.parse(localStorage.GlobalState ?? '{}');
    const isIn = ${hasSession} && state.isLogin === true && localStorage.lang === 'zh';
    const opened = location.pathname.slice(1);
    if (!isIn) Object.assign(state, { isLogin: false, entrance: opened === 'login' ? '' : opened });
    fetch('/api/v2/core/auth/setting', { headers: { entrancecode: btoa(state.entrance ?? '') } }).then(({ ok }) => {
      document.querySelector('h1').textContent = !ok ? '404' : isIn ? '概览' : '请登录';
      localStorage.setItem('GlobalState', JSON.stringify(state));
    });
  </script>
</body>`;
