import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { ProjectRecord } from '../../../main/edgeone-pages/projects';
import { startPages } from './service';

// Issuing its certificate imports a module, which the script's loader allows only while this file loads.
const pages = await startPages();

/** Shows the start page of the folder that was last deployed to the project in the path. */
const previews = createServer(({ url }, response) => {
  const [, project] = url!.split('/');
  response.setHeader('content-type', 'text/html; charset=utf-8');
  response.end(
    pages.objects.get(`upload/${project}/index.html`) ?? '部署一个含 index.html 的文件夹后，这里显示它。',
  );
}).unref();
await once(previews.listen(0, '127.0.0.1'), 'listening');

function add(name: string, fields?: Partial<ProjectRecord>) {
  const previewUrl = `http://127.0.0.1:${(previews.address() as AddressInfo).port}/${name}/`;
  return Object.assign(pages.account.add(name, fields), { previewUrl });
}

/** EdgeOne Pages with a few projects. */
export async function trialPages() {
  const pages = await startPages();
  const { addDeployment } = pages.account;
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
  add('landing');
  return { ...pages, address: pages.origin };
}
