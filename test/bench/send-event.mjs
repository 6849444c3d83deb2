// Runs in the console's main process: at each SIGUSR2 it sends 1 MB to the main window.
process.on('SIGUSR2', async () => {
  const { BrowserWindow } = await import('electron');
  const data = 'x'.repeat(1024 * 1024);
  const [window] = BrowserWindow.getAllWindows();
  const sent = performance.timeOrigin + performance.now();
  window.webContents.send('transport:ws:event', { event: 'message', data, sent });
});
