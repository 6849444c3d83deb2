/** Like the panel's own page, it shows the overview only when its storage agrees with the session's cookies. */
export const panelPage = (hasSession: boolean) => `<!doctype html>
<title>1Panel</title>
<body style="font-family: sans-serif; text-align: center; padding-top: 15vh; background: white">
  <h1></h1>
  <p>这是模拟的 1Panel 面板</p>
  <script>
    const { isLogin } = JSON.parse(localStorage.GlobalState ?? '{}');
    const isIn = ${hasSession} && isLogin === true && localStorage.lang === 'zh';
    document.querySelector('h1').textContent = isIn ? '概览' : '请登录';
  </script>
</body>`;
