import { existingIn } from '../data-root';
import { good, Refusal, type Family } from '../routes';
import { isRunning } from './host';

const SLOTS = ['iso0', 'iso1', 'iso2', 'iso3'];

export const virtDiscs: Family = ({ answer, virt, root }) => {
  answer('GET /virt/instances/:name/iso', ({ params }) => good({ mounted: virt.get(params.name).discs }));

  answer('POST /virt/instances/:name/iso', ({ params, body: { file } }) => {
    const { discs } = virt.get(params.name);
    existingIn(root, 'virt-iso', file);
    const device = SLOTS.find((slot) => discs.every((disc) => disc.device !== slot));
    if (!device) throw new Refusal('光盘槽位已满', 409);
    discs.push({ device, file });
    return good();
  });

  answer('DELETE /virt/instances/:name/iso/:device', ({ params }) => {
    const instance = virt.get(params.name);
    instance.discs = instance.discs.filter(({ device }) => device !== params.device);
    return good();
  });

  answer('GET /virt/instances/:name/driver-iso', ({ params }) => {
    const instance = virt.get(params.name);
    return good({ file: instance.driverDisc, running: isRunning(instance) });
  });

  answer('POST /virt/instances/:name/driver-iso', ({ params, body: { file } }) => {
    existingIn(root, 'virt-iso', file);
    virt.get(params.name).driverDisc = file;
    return good();
  });

  answer('DELETE /virt/instances/:name/driver-iso', ({ params }) => {
    virt.get(params.name).driverDisc = '';
    return good();
  });
};
