import { createGlobalState } from '@vueuse/core';
import { reactive, readonly, ref } from 'vue';
import { createContainer } from '@/features/containers/api';
import { useNodeStore } from '@/features/nodes/useNodeStore';
import { defaultForm, defaultMode, LOCAL_ADDRESS, type ContainerEditorForm, type EditorMode } from './form';
import { buildRequest } from './request';
import { servicePasswordsOf, storeServicePasswords } from './servicePasswords';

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

/** Returns the id of the node's task, if the node named one. */
async function submit(nodeId: string): Promise<string | undefined> {
  // Both are read now: the form can change while the request is under way.
  const request = buildRequest(form, mode);
  const passwords = servicePasswordsOf(form.appFields);
  const taskId = await createContainer(nodeId, request);
  await storeServicePasswords(nodeId, request.name, passwords);
  return taskId;
}

const editor = {
  form,
  mode: readonly(mode),
  /** Counts up each time the form is replaced as a whole. */
  revision: readonly(revision),
  replaceForm,
  resetForm: () => replaceForm({}),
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
