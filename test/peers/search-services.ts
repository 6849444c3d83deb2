import { json } from 'node:stream/consumers';
import { startHttps } from './https';

export interface SearchCall {
  path: string;
  authorization: string;
  body: Record<string, unknown>;
}

const FOUND = { title: 'Kivoran 3.8 发布', content: '新版本支持助手联网搜索。' };
const LINK = 'https://news.example/kivoran';

/** Each service reads what is its own. */
const ANSWER_OF_ALL = {
  Response: { Pages: [JSON.stringify({ ...FOUND, url: LINK, site: '示例新闻' })] },
  search_result: [{ ...FOUND, link: LINK, media: '示例新闻' }],
  result: { search_result: [{ ...FOUND, link: LINK }] },
};

/**
 * The three web-search services at one https address on loopback, for credentials and for the settings that name their
 * hosts. The console accepts it when started with NODE_EXTRA_CA_CERTS set to `caFile`.
 */
export async function startSearchServices() {
  const calls: SearchCall[] = [];
  let answer: { reply: unknown; status: number } | 'silence' = { reply: ANSWER_OF_ALL, status: 200 };
  const server = await startHttps(async (request, response) => {
    const body = (await json(request)) as SearchCall['body'];
    calls.push({ path: request.url!, authorization: request.headers.authorization ?? '', body });
    if (answer === 'silence') return;
    const { reply, status } = answer;
    response.writeHead(status).end(typeof reply === 'string' ? reply : JSON.stringify(reply));
  });
  return {
    ...server,
    calls,
    /** From now on. */
    answer: (reply: unknown, status = 200) => (answer = { reply, status }),
    fallSilent: () => (answer = 'silence'),
  };
}
