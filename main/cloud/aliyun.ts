import { globalAgent, type RequestOptions } from 'node:https';
import { callCloud, CLOUD_TIMEOUT_MS, CloudRefusal, unreadableReply } from './call';
import { openCloudCredential } from './credential';

export interface AliyunClient {
  /** Parameters that are undefined or null are left out. */
  request<Reply>(action: string, parameters: Record<string, unknown>): Promise<Reply>;
}

interface AliyunError extends NodeJS.ErrnoException {
  data?: { Code: string; Message?: string };
}

function explained(error: AliyunError): Error {
  if (error.data) return new CloudRefusal(error.data.Message || error.data.Code, error.data.Code);
  if (error.name === 'SyntaxError' || error instanceof TypeError) return unreadableReply(error);
  return Object.assign(new Error(error.message.replace(/POST \S+ failed\.$/, '')), { code: error.code });
}

const requestOptions = (signal: AbortSignal) => ({
  // A GET would carry the key id and the signature in its address, and so into error messages.
  method: 'POST',
  // The client's own agent would keep a connection open for every request ever made.
  agent: globalAgent,
  // Its own limit is 3 s; this one never comes before the signal.
  timeout: 2 * CLOUD_TIMEOUT_MS,
  beforeRequest: (options: RequestOptions) => ({ ...options, signal }),
});

/** The client of one Aliyun service for an "aliyun-key" credential. */
export async function createAliyunClient(
  credentialId: number,
  endpoint: string,
  apiVersion: string,
): Promise<AliyunClient> {
  const keys = openCloudCredential(credentialId, 'aliyun-key', ['accessKeyId', 'accessKeySecret']);
  const { default: RPCClient } = await import('@alicloud/pop-core');
  const client = new RPCClient({ ...keys, endpoint, apiVersion });
  return {
    request: <Reply>(action: string, parameters: Record<string, unknown>) =>
      callCloud('阿里云', async (signal) => {
        const given = Object.entries(parameters).filter(([, value]) => value !== undefined && value !== null);
        const reply = await client
          .request<Reply & { RequestId?: string }>(action, Object.fromEntries(given), requestOptions(signal))
          .catch((error) => Promise.reject(explained(error)));
        // The client takes any JSON without an error code for a success, whatever the HTTP status.
        if (!reply.RequestId) throw unreadableReply();
        return reply;
      }),
  };
}
