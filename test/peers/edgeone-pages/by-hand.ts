import { startPages } from './service';

/** EdgeOne Pages with a few projects. */
export async function trialPages() {
  const pages = await startPages();
  const { add, addDeployment } = pages.account;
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
