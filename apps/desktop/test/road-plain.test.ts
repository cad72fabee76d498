// All tests of road.test.ts once more, in a browser without isolated apps.
import { afterAll, beforeAll, vi } from 'vitest'

beforeAll(() => void vi.stubEnv('PELMORIA_TEST_MODE', 'plain'))
afterAll(() => void vi.unstubAllEnvs())

// Imported under another address. Under the same one the module would not run again and declare its tests.
const road = './road.test.ts?plain'
await import(road)
