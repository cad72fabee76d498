// The whole road once more, in a browser without isolated apps.
import { afterAll, beforeAll, vi } from 'vitest'

beforeAll(() => void vi.stubEnv('PELMORIA_TEST_MODE', 'plain'))
afterAll(() => void vi.unstubAllEnvs())

// Under another address, since test files share their modules and its tests must be declared anew.
const road = './road.test.ts?plain'
await import(road)
