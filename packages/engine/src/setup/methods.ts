import type { SetupMethods, SetupTool } from '@pelmoria/contract'
import type { Handlers } from '../core'
import type { Setup } from './setup'

export const setupMethods = (
  setup: Setup,
  onInstalled: (tool: SetupTool) => void,
): Handlers<SetupMethods> => ({
  'setup.status': () => setup.status(),
  'setup.install': async ({ tool }) => {
    const outcome = await setup.install(tool)
    if (outcome.ok) onInstalled(tool)
    return outcome
  },
})
