/*
 * Checks the form for a new database, the password rule and the assistant's snapshot for both
 * engines. The form cases replay edits one after another, since their result depends on the order.
 */
import { expect, test } from 'vitest';
import { nextTick, ref } from 'vue';
import { MYSQL, POSTGRES } from './engines';
import { PASSWORD_RULE } from './passwords';
import { buildSnapshot } from './snapshot';
import { useCreateForm } from './useCreateForm';

type Edit = Partial<ReturnType<typeof useCreateForm>['value']>;

// The user name follows the database name until it is edited after it; a name typed earlier is
// overwritten. A collation chosen for a charset returns with that charset.
test.each<[Edit[], Edit]>([
  [[{ dbName: 'shop' }, { dbName: '' }], { userName: 'shop' }],
  [[{ dbName: 'shop' }, { userName: 'shop_rw' }, { dbName: 'shop2' }], { userName: 'shop_rw' }],
  [[{ userName: 'early' }, { dbName: 'shop' }], { userName: 'shop' }],
  [[{ collate: 'utf8mb4_unicode_ci' }, { charset: 'utf8' }], { collate: 'utf8_general_ci' }],
  [[{ charset: 'utf8' }, { charset: 'utf8mb4' }], { collate: 'utf8mb4_0900_ai_ci' }],
  [
    [{ collate: 'utf8mb4_general_ci' }, { charset: 'latin1' }, { charset: 'utf8mb4' }],
    { collate: 'utf8mb4_general_ci' },
  ],
])('after %j a new database has %j', async (edits, expected) => {
  const form = useCreateForm(ref(true));
  for (const edit of edits) {
    Object.assign(form.value, edit);
    // Lets the form's watchers run between edits; otherwise successive edits would be seen as one.
    await nextTick();
  }
  expect(form.value).toMatchObject(expected);
});

test('a password has 8 to 128 letters, digits and harmless signs', () => {
  for (const good of ['a'.repeat(8), 'a'.repeat(128), '_!@#$%^&*()-+=.:,?'])
    expect(good).toMatch(PASSWORD_RULE);
  // Eight allowed characters come first, so only the added sign can fail the rule.
  const others = [...' \n~/\\"\'`;<>|[]{}é'].map((sign) => `abcdefgh${sign}`);
  for (const bad of ['a'.repeat(7), 'a'.repeat(129), ...others]) expect(bad).not.toMatch(PASSWORD_RULE);
});

// The root password line is expected for MySQL alone.
test("the assistant's snapshot has each engine's own lines", () => {
  expect(buildSnapshot(MYSQL, { container: 'mysql8', phase: 'ready', databaseCount: 2 })).toBe(
    '【MySQL 当前状态】\n\n容器：mysql8\n状态：运行中\nroot 密码：已配置\n业务库数量：2 个\n\n连接方式：\n  容器名连接：mysql8:3306（推荐，同网桥容器使用）',
  );
  expect(buildSnapshot(POSTGRES, { container: 'pg18', phase: 'ready', databaseCount: 0 })).toBe(
    '【PostgreSQL 当前状态】\n\n容器：pg18\n状态：运行中\n\n连接方式：\n  容器名连接：pg18:5432（推荐，同网桥容器使用）',
  );
});
