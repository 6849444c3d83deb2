import { computed, nextTick, ref, shallowRef, type Ref } from 'vue';
import type { CredentialOption } from '@bridge/credential';
import { cleanIpcError, toast } from '@/lib/feedback';
import { useAiChat } from './useAiChat';

const MB = 1024 * 1024;
const MAX_IMAGE_SIZE = 4 * MB;

// Shared by panel and page, so that the one knows at once what the other has read.
const credentialOptions = shallowRef<CredentialOption[]>([]);
const credentialsLoaded = ref(false);
const noCredential = computed(() => credentialsLoaded.value && !credentialOptions.value.length);

/** What panel and page do alike around the conversation; `messageListRef` is the list that scrolls. */
export function useAiChatUi(messageListRef?: Readonly<Ref<HTMLElement | null>>) {
  const chat = useAiChat();
  const { streaming, credentialId, inputText, pendingImage, pendingContext } = chat;

  async function fetchCredentials(): Promise<void> {
    try {
      credentialOptions.value = (await api.credentialSimpleList('ai-openai')) ?? [];
      credentialId.value ||= credentialOptions.value[0]?.id ?? '';
    } catch {
      // The list stays as it was; an empty one has its own hint.
    } finally {
      credentialsLoaded.value = true;
    }
  }

  const canSend = computed(
    () =>
      Boolean(inputText.value.trim() || pendingImage.value || pendingContext.value) &&
      Boolean(credentialId.value) &&
      !streaming.value,
  );

  function handleKeydown(event: KeyboardEvent): void {
    // The Enter that takes an input method's suggestion is part of the typing.
    if (event.key !== 'Enter' || event.shiftKey || event.isComposing) return;
    event.preventDefault();
    if (canSend.value) void chat.send();
  }

  async function selectImage(): Promise<void> {
    try {
      const path = await api.aiSelectImage();
      if (path) chat.setPendingImage(await api.aiReadImage(path));
    } catch (error) {
      toast.warning(cleanIpcError(error, '图片读取失败'));
    }
  }

  function handlePaste(event: ClipboardEvent): void {
    const item = [...(event.clipboardData?.items ?? [])].find(({ type }) => type.startsWith('image/'));
    if (!item) return;
    event.preventDefault();
    const file = item.getAsFile();
    if (!file) return;
    if (file.size > MAX_IMAGE_SIZE) return toast.warning(`图片大小超过限制（最大 ${MAX_IMAGE_SIZE / MB}MB）`);
    const reader = new FileReader();
    reader.onload = () => chat.setPendingImage(reader.result as string);
    reader.readAsDataURL(file);
  }

  let frame = 0;
  let reached = 0;
  /** In the next frame, after the rows are drawn. What comes into view can turn out taller: it goes on until it stays. */
  function scrollToBottom(): void {
    reached = 0;
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(scrollOn);
  }
  function scrollOn(): void {
    const list = messageListRef?.value;
    if (!list || list.scrollHeight === reached) return;
    reached = list.scrollHeight;
    list.scrollTop = reached;
    frame = requestAnimationFrame(scrollOn);
  }

  async function handleLoadMore(): Promise<void> {
    const list = messageListRef?.value;
    if (!list) return;
    const { scrollHeight, scrollTop } = list;
    chat.showMoreMessages();
    await nextTick();
    list.scrollTop = scrollTop + list.scrollHeight - scrollHeight;
  }

  return {
    streaming,
    credentialId,
    inputText,
    pendingImage,
    pendingContext,
    credentialOptions,
    noCredential,
    canSend,
    fetchCredentials,
    scrollToBottom,
    handleLoadMore,
    handleKeydown,
    selectImage,
    handlePaste,
  };
}
