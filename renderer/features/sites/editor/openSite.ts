import { toast } from '@/lib/feedback';
import { putField, type FailureTexts } from '../api';
import type { SiteBackend } from '../backend';
import type { SiteField, SiteRecord, SiteValues } from '../types';

/**
 * What every card of an editor gets as its prop `site`. The editor makes the cards anew for another site,
 * and hands them a new object after each read of the same one.
 */
export interface OpenSite<Site extends SiteRecord = SiteRecord> {
  backend: SiteBackend;
  record: Site;
  /**
   * Hands the editor what the server has just stored, and has it read the site and the apply state again.
   * No event, since a reply may outlive its card.
   */
  saved: (stored?: Partial<SiteValues>) => void;
}

interface SaveTexts extends FailureTexts {
  success?: string;
}

/** Saves one field and says so; a failure is thrown, for `useAction` or `FormDialog` to show. */
export async function saveField<Field extends SiteField>(
  { backend, record, saved }: OpenSite,
  field: Field,
  value: SiteValues[Field],
  texts: SaveTexts = {},
): Promise<void> {
  await putField(backend, record.id, { field, value }, texts);
  toast.success(texts.success ?? '保存成功');
  saved({ [field]: value });
}
