// The process of `startS3`: serves one bucket from a folder and sends its port to its parent.
import S3rver from 's3rver';

const [directory, name] = process.argv.slice(2);
const server = new S3rver({
  address: '127.0.0.1',
  port: 0,
  silent: true,
  directory,
  configureBuckets: [{ name, configs: [] }],
});
process.on('disconnect', () => process.exit());
process.send((await server.run()).port);
