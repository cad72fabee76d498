import type { SetupMethods, SetupTool } from '@pelmoria/contract'
import type { Handlers } from '../core'
import type { Setup } from './setup'

export const setupMethods = (setup: Setup, installed: (tool: SetupTool) => void): Handlers<SetupMethods> => ({
  'setup.status': () => setup.status(),
  'setup.install': async ({ tool }) => {
    const outcome = await setup.install(tool)
    if (outcome.ok) installed(tool)
    return outcome
  },
})
