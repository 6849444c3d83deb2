import { watch, type Ref } from 'vue';
import { useFreshForm } from '@/composables/useFreshForm';

const DEFAULT_COLLATIONS: Record<string, string | undefined> = {
  utf8mb4: 'utf8mb4_0900_ai_ci',
  utf8: 'utf8_general_ci',
};

/** The values of a new database. The user's name follows the database's, and the collation the charset. */
export function useCreateForm(shown: Ref<boolean>) {
  const form = useFreshForm(shown, () => ({
    dbName: '',
    userName: '',
    userPassword: '',
    charset: 'utf8mb4',
    collate: 'utf8mb4_0900_ai_ci',
    userNameModified: false,
  }));

  watch(
    () => form.value.dbName,
    (dbName) => {
      if (dbName && !form.value.userNameModified) form.value.userName = dbName;
    },
  );
  watch(
    () => form.value.userName,
    (userName) => {
      if (form.value.dbName && userName !== form.value.dbName) form.value.userNameModified = true;
    },
  );
  watch(
    () => form.value.charset,
    (charset) => {
      const fitting = DEFAULT_COLLATIONS[charset];
      if (fitting && !form.value.collate.startsWith(`${charset}_`)) form.value.collate = fitting;
    },
  );
  return form;
}
