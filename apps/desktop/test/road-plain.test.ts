// The whole road once more, in a browser without isolated apps.
import { vi } from 'vitest'

vi.stubEnv('PELMORIA_TEST_MODE', 'plain')
await import('./road.test')
