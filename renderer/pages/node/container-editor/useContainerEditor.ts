import { createGlobalState } from '@vueuse/core';
import { reactive, readonly, ref } from 'vue';
import { createContainer } from '@/features/containers/api';
import { useNodeStore } from '@/features/nodes/useNodeStore';
import { toast } from '@/lib/feedback';
import { defaultForm, defaultMode, LOCAL_ADDRESS, type ContainerEditorForm, type EditorMode } from './form';
import { buildRequest } from './request';
import { servicePasswordsOf, storeServicePasswords, withStoredPasswords } from './servicePasswords';

// One form a window: it outlives the page.
const form = reactive(defaultForm());
const mode = reactive(defaultMode());
const revision = ref(0);

/** Nothing of the former form stays: what `fields` leaves out takes its default. */
function replaceForm(fields: Partial<ContainerEditorForm>, newMode: EditorMode = defaultMode()): void {
  Object.assign(form, defaultForm(), fields);
  Object.assign(mode, newMode);
  revision.value++;
}

/** What a press of the button submits: the form can change while a question is open or a request under way. */
function takeSubmission() {
  const text = JSON.stringify(form);
  const taken = revision.value;
  return {
    form: JSON.parse(text) as ContainerEditorForm,
    mode: { ...mode },
    isUnchanged: () => taken === revision.value && text === JSON.stringify(form),
  };
}
export type Submission = ReturnType<typeof takeSubmission>;

/** Returns the id of the node's task, if the node named one. */
async function submit(nodeId: string, submission: Submission): Promise<string | undefined> {
  const given = submission.form;
  const appFields = await withStoredPasswords(nodeId, given.name.trim(), given.appFields);
  const request = buildRequest({ ...given, appFields }, submission.mode);
  const taskId = await createContainer(nodeId, request);
  await storeServicePasswords(nodeId, request.name, servicePasswordsOf(appFields));
  if (appFields.some(({ value }, index) => value !== given.appFields[index]!.value))
    toast.info('已沿用此前为该容器保存的数据库密码');
  return taskId;
}

const editor = {
  form,
  mode: readonly(mode),
  /** Counts up each time the form is replaced as a whole. */
  revision: readonly(revision),
  replaceForm,
  resetForm: () => replaceForm({}),
  takeSubmission,
  submit,
  addEnvRow: () => form.env.push({ key: '', value: '' }),
  removeEnvRow: (index: number) => form.env.splice(index, 1),
  addPortRow: () => form.ports.push({ containerPort: '', hostIp: LOCAL_ADDRESS, hostPort: '' }),
  removePortRow: (index: number) => form.ports.splice(index, 1),
  addVolumeRow: () => form.volumes.push(''),
  removeVolumeRow: (index: number) => form.volumes.splice(index, 1),
};

export const useContainerEditor = () => editor;

/** Once another server has the loaded container's node id, the form can only create a container there. */
export const useServerWatch = createGlobalState(() =>
  useNodeStore().onServerGone(({ id }) => {
    if (id === mode.nodeId) Object.assign(mode, defaultMode());
  }),
);
