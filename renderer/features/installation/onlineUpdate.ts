import { isSuccess, type AgentClient, type AgentReply } from '@/lib/agent';
import { encodeBase64, type ServerCertificate } from './command';

/** Lets a running server replace itself by its newest version; returns the id of the server's task. */
export async function startOnlineUpdate(
  server: AgentClient,
  { cert, key, caCert }: ServerCertificate,
  texts: { unreachable: string; unsupported: string },
): Promise<string> {
  const { status, body } = await server.raw('POST', '/update', {
    body: {
      certPemB64: encodeBase64(cert),
      certKeyB64: encodeBase64(key),
      caPemB64: encodeBase64(caCert),
    },
    timeout: 30_000,
    failed: texts.unreachable,
  });
  const reply = body as AgentReply<{ taskId?: string }> | null;
  if (status === 404) throw new Error(texts.unsupported);
  if (!isSuccess(status) || !reply?.success) throw new Error(reply?.message || `HTTP ${status}`);
  if (!reply.data?.taskId) throw new Error('未收到任务ID');
  return reply.data.taskId;
}
