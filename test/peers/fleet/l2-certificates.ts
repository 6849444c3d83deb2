/*
 * Keeps certificates in a map by number, with routes to list, upload, apply for and delete them.
 * Uploaded and newly issued ones both pass through `contentOf`, which reads names, issuer and
 * dates from the PEM text. The map itself is published in `servedToNodes`, so its readers see each
 * change without being told.
 */
import { X509Certificate } from 'node:crypto';
import { issueCertificate } from '../../../main/certificate/issue';
import { good, Refusal, type Family } from './routes';

const DAY = 86_400_000;

/**
 * "DNS:a.test, DNS:b.test" becomes the JSON text ["a.test","b.test"]; entries of other kinds are
 * dropped. Node puts each issuer field on its own line, which is why the CN pattern needs the `m`
 * flag. Text that does not parse ends as a 400.
 */
export function contentOf(cert_pem: string, key_pem: string) {
  try {
    const { subjectAltName = '', issuer, validFrom, validTo } = new X509Certificate(cert_pem);
    return {
      domains: JSON.stringify(subjectAltName.match(/(?<=DNS:)[^,]+/g) ?? []),
      issuer: /^CN=(.*)$/m.exec(issuer)?.[1],
      not_before: new Date(validFrom).toISOString(),
      not_after: new Date(validTo).toISOString(),
      status: 'valid',
      error_msg: '',
      cert_pem,
      key_pem,
    };
  } catch {
    throw new Refusal('证书格式无效', 400);
  }
}

type Held = ReturnType<typeof contentOf> & {
  id: number;
  name: string;
  credential_id: number;
  auto_renew: boolean;
};

/** What nodes fetch from. A console has one L2 master, so it is the one that was started last. */
export const servedToNodes = { certificates: new Map<number, Held>() };

/** The certificates in the L2 master's custody. One that is applied for signs itself. */
export const l2Certificates: Family = ({ answer, tasks }) => {
  const held = new Map<number, Held>();
  let lastId = 0;
  // The same map, not a copy. Another call of this family replaces it for the nodes.
  servedToNodes.certificates = held;

  // Credential 0 means there is none to renew with, so `auto_renew` starts off. Numbers are not
  // used again after a deletion.
  function add(name: string, credential_id: number, content: ReturnType<typeof contentOf>): void {
    const id = ++lastId;
    held.set(id, { id, name, credential_id, auto_renew: credential_id !== 0, ...content });
  }

  function known(id: unknown): Held {
    // Route parameters are text while the keys are numbers; "abc" becomes NaN, finds nothing and
    // gets 404.
    const certificate = held.get(Number(id));
    if (!certificate) throw new Refusal('证书不存在', 404);
    return certificate;
  }

  answer('GET /cert/:id', ({ params }) => good(known(params.id)));
  // Blanks the PEM texts in copies, so the held rows keep theirs.
  answer('GET /cert/list', () =>
    good([...held.values()].map((row) => ({ ...row, cert_pem: undefined, key_pem: undefined }))),
  );
  answer('PUT /cert/:id/auto-renew', ({ params, body }) => {
    known(params.id).auto_renew = body.enabled;
    return good();
  });
  answer('DELETE /cert/:id', ({ params }) => {
    held.delete(known(params.id).id);
    return good();
  });
  answer('POST /cert/upload', ({ body }) => {
    const content = contentOf(body.cert_pem, body.key_pem);
    // An upload with an id replaces the content but leaves name, credential and `auto_renew`,
    // which `content` does not have.
    if (body.id === undefined) add(body.name, 0, content);
    else Object.assign(known(body.id), content);
    return good();
  });
  answer('POST /cert/apply', async ({ body }) => {
    // The certificate is issued before the reply, but joins the list when the task ends.
    const { cert, key } = await issueCertificate({
      purpose: 'server',
      commonName: body.domains[0],
      host: body.domains[0],
      notBefore: new Date(),
      notAfter: new Date(Date.now() + 90 * DAY),
      modulusLength: 2048,
    });
    const done = () => add(body.name, body.credential_id, contentOf(cert, key));
    return good(undefined, { task_id: tasks.start('cert-apply', { milliseconds: 500, done }) });
  });
};
