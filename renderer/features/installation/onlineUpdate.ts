import type { TransportResult } from '@bridge/transport';
import { isSuccess, type AgentClient, type AgentReply } from '@/lib/agent';
import { encodeBase64, type ServerCertificate } from './command';

export interface RunningVersion {
  version: string;
  /** Servers that can update themselves say what they are. */
  product?: string;
}

/** Reads a server's reply to "/version". Null when none came; a reply without a version fails. */
export async function runningVersionOf(request: Promise<TransportResult>): Promise<RunningVersion | null> {
  const reply = await request.catch(() => null);
  if (!reply) return null;
  const running = reply.body as RunningVersion | null;
  if (!isSuccess(reply.status) || !running?.version) throw new Error('版本未知');
  return running;
}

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
