/*
 * Registers the handlers through which windows list, create, change, delete and push credentials.
 * Input goes through the checks before it reaches the store or `pushToL2`, and the replies hold
 * summaries or a plain success, never the settings.
 */
import { credential } from '@bridge/credential';
import { membersOf } from '../core/checks';
import { handle, logged } from '../core/ipc';
import { logger } from '../core/logger';
import { notOnReplica } from '../core/sync-mode';
import { asFlag, checkId, checkName, configText, validateType, validateUpdate } from './checks';
import { pushToL2 } from './push';
import { create, list, remove, simpleList, update } from './store';

const TITLE = '凭据管理';

export function registerCredentialIpc(): void {
  handle(
    credential.credentialCreate,
    logged(TITLE, '创建凭据失败: ', (data) => {
      // The default applies only when `enabled` is left out; null counts as off.
      const { name, type, config, enabled = true } = membersOf(data);
      const created = create({
        name: checkName(name),
        type: validateType(type),
        config: configText(config),
        enabled: asFlag(enabled),
      });
      logger.info(TITLE, `创建凭据: ${created.id} (${created.type})`);
      return created;
    }),
  );
  handle(credential.credentialList, logged(TITLE, '查询凭据列表失败: ', list));
  handle(
    credential.credentialSimpleList,
    logged(TITLE, '查询凭据精简列表失败: ', (type) => simpleList(validateType(type))),
  );
  handle(credential.credentialUpdate, (data) => {
    const { id, ...fields } = membersOf(data);
    // The failure text names the id, which is known only once the data is here, so `logged` wraps
    // a new function for each request and that is called at once. `checkId` runs inside it, so
    // that a bad id is logged too.
    return logged(TITLE, `更新凭据 ${id} 失败: `, () => {
      const updated = update(checkId(id), validateUpdate(fields));
      logger.info(TITLE, `更新凭据: ${updated.id}`);
      return updated;
    })();
  });
  handle(credential.credentialDelete, (id) =>
    logged(TITLE, `删除凭据 ${id} 失败: `, () => {
      const removed = remove(checkId(id));
      logger.info(TITLE, `删除凭据: ${id}`);
      return removed;
    })(),
  );
  handle(
    credential.credentialPushToL2,
    notOnReplica(
      logged(TITLE, '推送凭证到 L2 失败: ', async (id) => {
        // The provider's name goes to the log only; the page learns just that it worked.
        const provider = await pushToL2(checkId(id));
        logger.info(TITLE, `推送凭证 ${id} 到 L2 成功 (${provider})`);
        return { success: true };
      }),
    ),
  );
}
