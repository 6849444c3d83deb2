import { vi } from 'vitest';
import type { Api } from '@bridge/api';

/** Gives a unit test of the renderer the bridge methods that it needs. */
export const stubApi = (methods: Partial<Api>) => void vi.stubGlobal('api', methods);
