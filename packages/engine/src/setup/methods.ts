import type { SetupMethods } from '@pelmoria/contract'
import type { Emit, Handlers } from '../core'
import type { Setup } from './setup'

export const setupMethods = (setup: Setup, emit: Emit): Handlers<SetupMethods> => ({
  'setup.status': () => setup.status(),
  'setup.install': async ({ tool }) => {
    const outcome = await setup.install(tool)
    if (outcome.ok) emit({ type: 'harness.changed' })
    return outcome
  },
})
