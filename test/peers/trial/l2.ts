import type { Page } from 'playwright-core';

/** A node that the console no longer has. */
const DELETED_NODE = 877;

/** Gives the L2 master what an operator would have: linked nodes, a leftover key, alert mail and credentials. */
export const setUpL2 = (page: Page, linkedNodes: number[]) =>
  page.evaluate(
    async ([linkedNodes, deletedNode]) => {
      const master = await api.l2GetConfig();
      if (!master.configured) throw new Error('L2 主控尚未配置');
      const send = async (method: string, path: string, body: object) =>
        (await api.l2Http({ method, path, body })).body as { key?: string };

      for (const id of linkedNodes) {
        const node_id = String(id);
        const { key } = await send('POST', '/key/generate', { node_id });
        const body = { host: master.host, port: master.agentPort, node_id, agent_key: key };
        await api.transportHttp(id, { method: 'PUT', path: '/l2/config', body });
      }
      await send('POST', '/key/generate', { node_id: String(deletedNode) });
      await send('PUT', '/alert/smtp', { host: 'smtp.example.com', port: 465, from: 'noreply@example.com' });
      await send('PUT', '/alert/config', { enabled: true, recipients: ['ops@example.com'] });
      for (const { id, type } of await api.credentialList())
        if (['aliyun-key', 'rainyun-key'].includes(type)) await api.credentialPushToL2(id);
    },
    [linkedNodes, DELETED_NODE] as const,
  );
