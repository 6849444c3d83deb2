/*
 * Sends one action to the EdgeOne Pages API and returns the `Response` inside its reply.
 * `pagesApiRequest` opens the credential, which settles the endpoint and the token, and runs
 * `post` through `callCloud`. An error can sit at three depths, checked from the outside in: the
 * HTTP status, the `Code` of the envelope, and an `Error` inside the response.
 */
import type { SettingName } from '@bridge/settings';
import { callCloud, CloudRefusal, sendRequest, unreadableReply } from '../cloud/call';
import { openCloudCredential } from '../cloud/credential';
import { isObject, membersOf } from '../core/checks';
import { parseJson } from '../core/json';
import { settings } from '../core/settings';
import { readWhole } from '../transport/exchange';

/**
 * Holds names of settings, not addresses, so each call uses the address set at that moment.
 */
const API_ENDPOINTS = new Map<string, SettingName>([
  ['china', 'pagesApiChina'],
  ['global', 'pagesApiGlobal'],
]);

interface PagesAccess {
  baseUrl: string;
  apiToken: string;
}

function getPagesCredential(credentialId: number): PagesAccess {
  const { region, apiToken } = openCloudCredential(
    credentialId,
    'edgeone-pages-token',
    ['region', 'apiToken'],
    {
      missingField: (field) => (field === 'region' ? '缺少服务区域配置' : '缺少 API Token 配置'),
    },
  );
  const endpoint = API_ENDPOINTS.get(region);
  if (!endpoint) throw new Error(`不支持的服务区域: ${region}`);
  return { baseUrl: settings[endpoint], apiToken };
}

/** Resolves with the `Data` of the reply. */
async function post({ baseUrl, apiToken }: PagesAccess, body: string, signal: AbortSignal): Promise<unknown> {
  const headers = { Authorization: `Bearer ${apiToken}`, 'Content-Type': 'application/json' };
  const head = await sendRequest(new URL(baseUrl), { method: 'POST', headers, signal }, body);
  if (head.statusCode! < 200 || head.statusCode! > 299) {
    // If the error body cannot be read, the status is still reported, with no text after it.
    const text = await readWhole(head).catch(() => '');
    throw new CloudRefusal(`Pages API 请求失败 (${head.statusCode}): ${text}`);
  }
  const reply = parseJson((await readWhole(head)).toString());
  if (!isObject(reply)) throw unreadableReply();
  // A reply without any `Code` is refused as well, since only the number 0 passes.
  if (reply.Code !== 0)
    throw new CloudRefusal(String(reply.Message || `Pages API 错误 (Code: ${reply.Code})`));
  return reply.Data;
}

/** Runs one action and returns its response. `refused` stands before the message of an error inside the response. */
export async function pagesApiRequest<Response>(
  credentialId: number,
  action: string,
  fields: object,
  refused = '',
): Promise<Partial<Response>> {
  const access = getPagesCredential(credentialId);
  // The fields are spread last, so one called `Action` would replace the action.
  const body = JSON.stringify({ Action: action, ...fields });
  const data = await callCloud(' EdgeOne Pages ', (signal) => post(access, body, signal));
  const response = membersOf(membersOf(data).Response);
  // The result is `Partial` because nothing checks which fields arrived. A reply of just
  // `{"Code":0}` passes as an empty response, and the caller must look for what it needs.
  if (!response.Error) return response as Partial<Response>;
  const { Message, Code } = membersOf(response.Error);
  throw new CloudRefusal(`${refused}${Message || Code || '未知错误'}`);
}
