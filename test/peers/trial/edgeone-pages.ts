/*
 * Sets up an EdgeOne Pages account with three projects in different states, plus a small HTTP
 * server for their previews. Both work on the same stored objects, so a folder deployed during the
 * trial shows up at the project's preview address.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { ProjectRecord } from '../../../main/edgeone-pages/projects';
import { startPages, type PagesService } from '../edgeone-pages/service';

const NOTHING_DEPLOYED = '部署一个含 index.html 的文件夹后，这里显示它。';

/** Shows the start page of the folder that was last deployed to the project in the path. Returns its origin. */
async function servePreviews({ objects }: PagesService): Promise<string> {
  const server = createServer(({ url }, response) => {
    // `/blog/` splits into an empty string, `blog` and another empty string, so the second part is
    // the project. Deeper paths show the same start page.
    const [, project] = url!.split('/');
    response.setHeader('content-type', 'text/html; charset=utf-8');
    // Looked up anew for each request, so the latest deployment shows without a restart.
    response.end(objects.get(`upload/${project}/index.html`) ?? NOTHING_DEPLOYED);
  }).unref();
  // The `unref` above keeps this server from holding the process open, as nothing here closes it.
  await once(server.listen(0, '127.0.0.1'), 'listening');
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

/** EdgeOne Pages with a few projects. */
export async function trialPages() {
  const pages = await startPages();
  const previews = await servePreviews(pages);
  const { addDeployment } = pages.account;
  // Replaces the preview address that the project came with by one on the local server.
  const add = (name: string, fields?: Partial<ProjectRecord>) =>
    Object.assign(pages.account.add(name, fields), { previewUrl: `${previews}/${name}/` });
  const blog = add('blog', {
    CustomDomains: [
      { Domain: 'blog.example.com', Status: 'Pass' },
      { Domain: 'blog.example.org', Status: 'Pending' },
    ],
  });
  blog.build = ['Process', 'Process', 'Success'];
  addDeployment(blog, { Status: 'Failed', BuildCost: 840, PreviewUrl: '' });
  addDeployment(blog, { Env: 'Preview' });
  addDeployment(blog);
  addDeployment(add('docs', { Area: 'overseas' }));
  add('landing', { Provider: 'Github' });
  return { ...pages, address: pages.origin };
}
