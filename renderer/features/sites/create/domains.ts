import { toast } from '@/lib/feedback';
import { BETWEEN_NAMES, toASCIIHost } from '@/lib/toASCIIHost';

/** The names in ASCII form. Whether they are repeated is the server's to judge. */
const parseDomains = (text: string) => text.split(BETWEEN_NAMES).map(toASCIIHost).filter(Boolean);

/** The names to send; when there is none, says so and returns nothing. */
export function requireDomains(text: string): string[] | undefined {
  const domains = parseDomains(text);
  if (domains.length) return domains;
  toast.warning('请输入至少一个域名');
}
