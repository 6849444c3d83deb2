import { beforeEach, expect, test, vi } from 'vitest';
import { stubApi } from '@test/stub-api';
import { initAppFields } from './fromTemplate';
import { useContainerEditor } from './useContainerEditor';

const transportHttp = vi.fn();
const serviceCredFindByContainer = vi.fn();
const serviceCredUpsert = vi.fn();
stubApi({ transportHttp, serviceCredFindByContainer, serviceCredUpsert });

const { form, replaceForm, takeSubmission, submit } = useContainerEditor();

beforeEach(() => {
  vi.resetAllMocks();
  transportHttp.mockResolvedValue({ status: 200, body: { success: true, data: { taskId: 'task' } } });
  replaceForm({
    name: 'pg18',
    image: 'postgres:18',
    env: [{ key: 'MYSQL_ROOT_PASSWORD', value: 'by hand' }],
    appFields: initAppFields([{ key: 'POSTGRES_PASSWORD', default: ' sent ' }]),
  });
});

test('the password is stored as it was sent, whatever is typed meanwhile', async () => {
  const submitted = submit('3', takeSubmission());
  form.name = 'other';
  form.appFields[0]!.value = 'typed later';
  expect(await submitted).toBe('task');
  expect(serviceCredUpsert.mock.calls).toEqual([
    [{ nodeId: 3, serviceType: 'postgres', containerName: 'pg18', password: 'sent' }],
  ]);
});

test.each([
  ['a stored password stays', () => Promise.resolve({ id: 7 })],
  ['a failing store does not fail the submit', () => Promise.reject(new Error('密码数据解密失败'))],
])('%s', async (_name, find) => {
  serviceCredFindByContainer.mockImplementation(find);
  expect(await submit('3', takeSubmission())).toBe('task');
  expect(serviceCredUpsert).not.toHaveBeenCalled();
});

test.each([
  ['an untouched one that the editor made up', (made: string) => made, 'stored'],
  ['none that was typed', () => 'typed', 'typed'],
])('the stored password is sent in place of %s', async (_name, type, sent) => {
  serviceCredFindByContainer.mockResolvedValue({ id: 7, password: 'stored' });
  const appFields = initAppFields([{ key: 'POSTGRES_PASSWORD', type: 'password', autoGenerate: true }]);
  replaceForm({ name: 'pg18', image: 'postgres:18', appFields });
  form.appFields[0]!.value = type(String(form.appFields[0]!.value));
  await submit('3', takeSubmission());
  const { body } = transportHttp.mock.calls[0]![1] as { body: string };
  expect(JSON.parse(body).env).toEqual([`POSTGRES_PASSWORD=${sent}`]);
});

test('a refused request stores nothing', async () => {
  transportHttp.mockResolvedValue({ status: 200, body: { success: false, message: '端口已被占用' } });
  await expect(submit('3', takeSubmission())).rejects.toThrow('端口已被占用');
  expect(serviceCredUpsert).not.toHaveBeenCalled();
});
