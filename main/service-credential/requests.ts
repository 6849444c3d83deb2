/*
 * Checks what arrives over IPC and passes it to the credential store. Every handler turns its
 * untyped argument into checked values before it calls the store, so a refused request changes
 * nothing there. Saving and deleting are logged only after the store has succeeded, and the log
 * line for saving names the place but not the password.
 */
import { serviceCred, type ServiceType } from '@bridge/service-credential';
import { membersOf, positiveInt } from '../core/checks';
import { handle, logged } from '../core/ipc';
import { logger } from '../core/logger';
import { findByContainer, list, remove, upsert, VALID_SERVICE_TYPES } from './store';

const TITLE = '服务凭据';

/**
 * Zero is refused here, so records stored under node id 0 can't be reached by node through these
 * requests.
 */
const checkId = (value: unknown) => positiveInt(value, 'id 必须是正整数', 'id 不能为空');

/**
 * Missing values and blanks count as empty before the type is looked at: null reports an empty
 * value, while 5 becomes "5" and reports a wrong type. The limit applies to the trimmed text,
 * which is also what is returned, so passwords lose outer spaces too.
 */
function validateString(value: unknown, name: string, max = 255): string {
  const text = String(value ?? '').trim();
  if (!text) throw new Error(`${name} 不能为空`);
  if (typeof value !== 'string') throw new Error(`${name} 必须是字符串`);
  if (text.length > max) throw new Error(`${name} 长度不能超过 ${max} 字符`);
  return text;
}

function validateServiceType(value: unknown): ServiceType {
  const type = validateString(value, 'serviceType');
  const known = VALID_SERVICE_TYPES.find((valid) => valid === type);
  if (!known) throw new Error(`不支持的服务类型: ${type}（允许: ${VALID_SERVICE_TYPES.join(', ')}）`);
  return known;
}

function checkPlace(value: unknown): [nodeId: number, serviceType: ServiceType, containerName: string] {
  const { nodeId, serviceType, containerName } = membersOf(value);
  return [checkId(nodeId), validateServiceType(serviceType), validateString(containerName, 'containerName')];
}

export function registerServiceCredentialIpc(): void {
  handle(
    serviceCred.serviceCredUpsert,
    logged(TITLE, '保存凭据失败: ', (data) => {
      const place = checkPlace(data);
      const record = upsert(...place, validateString(membersOf(data).password, 'password', 1024));
      const [nodeId, serviceType, containerName] = place;
      logger.info(TITLE, `保存凭据: 节点${nodeId} ${serviceType}/${containerName}`);
      return record;
    }),
  );
  handle(
    serviceCred.serviceCredFindByContainer,
    logged(TITLE, '查询凭据失败: ', (place) => findByContainer(...checkPlace(place))),
  );
  handle(
    serviceCred.serviceCredList,
    logged(TITLE, '查询凭据列表失败: ', (filter) => {
      const { nodeId, serviceType } = membersOf(filter);
      return list({
        nodeId: nodeId == null ? undefined : checkId(nodeId),
        serviceType: serviceType == null ? undefined : validateServiceType(serviceType),
      });
    }),
  );
  handle(
    serviceCred.serviceCredDelete,
    logged(TITLE, '删除凭据失败: ', (id) => {
      const removed = remove(checkId(id));
      logger.info(TITLE, `删除凭据: ${id}`);
      return removed;
    }),
  );
}
