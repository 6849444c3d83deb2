/** The agent closed the connection, broke it off or refused it: what it does for a machine that does not run. */
const ENDED_BY_AGENT = /被对端关闭|socket: (连接中断|对方拒绝了连接|对方不提供此连接)/;

/** The status line for a session that ended for this reason. */
export function closedText(message: string): string {
  if (!message) return '连接已断开';
  if (/实例当前为|运行/.test(message)) return `${message}（启动实例后点击重连）`;
  if (ENDED_BY_AGENT.test(message)) return '虚拟机已停止或正在重启（恢复运行后点击重连）';
  return `连接已断开：${message}`;
}
