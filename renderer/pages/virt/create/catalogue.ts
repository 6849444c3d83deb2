export interface ImageVersion {
  id: string;
  label: string;
  /** Of the cloud variant, which has cloud-init. */
  alias: string;
  recommended?: boolean;
  note?: string;
}

export interface Distribution {
  id: string;
  label: string;
  versions: ImageVersion[];
  recommended?: boolean;
}

export const VIRT_IMAGE_CATALOG: Distribution[] = [
  {
    id: 'debian',
    label: 'Debian',
    versions: [
      { id: '13', label: 'Debian 13', alias: 'debian/13/cloud', recommended: true },
      { id: '12', label: 'Debian 12', alias: 'debian/12/cloud' },
    ],
  },
  {
    id: 'ubuntu',
    label: 'Ubuntu',
    versions: [
      { id: '24.04', label: 'Ubuntu 24.04 LTS', alias: 'ubuntu/24.04/cloud', recommended: true },
      { id: '22.04', label: 'Ubuntu 22.04 LTS', alias: 'ubuntu/22.04/cloud' },
    ],
  },
  {
    id: 'rockylinux',
    label: 'Rocky Linux',
    versions: [
      {
        id: '10',
        label: 'Rocky Linux 10',
        alias: 'rockylinux/10/cloud',
        note: '要求 CPU 支持 x86-64-v3 指令集（RHEL 10 硬件基线），较老 CPU 无法运行',
      },
      { id: '9', label: 'Rocky Linux 9', alias: 'rockylinux/9/cloud' },
    ],
  },
];

/** The agent knows which server each value stands for. */
export const IMAGE_SERVERS = [
  { value: 'kivoran', label: 'Kivoran 源（推荐）' },
  { value: 'tuna', label: '国内镜像（清华 TUNA，可能不稳定）' },
  { value: 'official', label: '官方源（境外，速度较慢）' },
];

export const preferred = <Choice extends { recommended?: boolean }>(choices: Choice[]) =>
  choices.find(({ recommended }) => recommended) ?? choices[0]!;
