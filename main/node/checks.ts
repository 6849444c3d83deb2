import { NODE_TYPE, type NodeType } from '@bridge/node';
import { isPort, positiveInt, textField } from '../core/checks';

export const NODE_TYPES = Object.values(NODE_TYPE).map((type): NodeType => `${type}`);

export const checkId = (value: unknown) => positiveInt(value, '节点ID必须为正整数', '缺少参数 id');

export function validateNodeType(value: unknown): NodeType {
  const text = String(value ?? '').trim();
  if (!text) throw new Error('缺少参数 type');
  const type = NODE_TYPES.find((known) => known === text);
  if (!type) throw new Error(`参数 type 必须是以下之一: ${NODE_TYPES.join(', ')}`);
  return type;
}

export function validateAddress(value: unknown): string {
  const address = textField(value, {
    missing: '缺少参数 address',
    max: 255,
    tooLong: 'address 长度不能超过 255 个字符',
  });
  if (/[<>"'&@/\\\s]/.test(address)) throw new Error('address 不能包含特殊字符或空格');
  if (!/^([A-Za-z0-9.-]+|\[[0-9A-Fa-f:]+\]):\d{1,5}$/.test(address))
    throw new Error('address 必须是 host:port 格式');
  if (!isPort(Number(address.slice(address.lastIndexOf(':') + 1)))) throw new Error('端口必须是 1-65535');
  return address;
}

/** May be empty. */
export function checkRemark(value: unknown): string {
  const remark = textField(value, { max: 255, tooLong: 'remark长度不能超过255字符' });
  if (/[<>"'&]/.test(remark)) throw new Error(`remark不能包含特殊字符 < > " ' &`);
  return remark;
}
