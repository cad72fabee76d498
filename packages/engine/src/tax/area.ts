import type { TaxState } from '@pelmoria/contract'
import type { AppStore } from '../apps'
import type { Area } from '../area'
import type { Core } from '../core'
import { isOwn } from '../tool-servers'
import { TAX_SERVER } from './declared-tools'
import { taxMethods } from './methods'
import type { TaxPlanner } from './planner'

/**
 * A freelancer's tax ledger and estimate. While the app is off, the methods still work but the agents' tools do not.
 */
export const taxArea = (core: Core, { apps }: { apps: Pick<AppStore, 'installed'> }) => {
  let loaded: Promise<TaxPlanner> | undefined
  const planner = async () => {
    loaded ??= import('./planner').then(({ TaxPlanner }) => new TaxPlanner(core))
    const ready = await loaded
    await ready.industries.refresh()
    return ready
  }
  const store = async () => (await planner()).store
  const installed = () => apps.installed('tax')

  return {
    /** A year's ledger for the reminders, with the latest known revenue of any year. Null without a profile. */
    async ledgerYear(year: number) {
      const ledger = await store()
      const { profile, ...state } = ledger.state(year)
      return profile && { ...state, profile: { ...profile, prevYearRevenue: ledger.latestRevenue() } }
    },
    methods: [taxMethods(planner)],
    toolServers: [
      {
        ...TAX_SERVER,
        tool: 'tax',
        available: (kind) => isOwn(kind) && installed(),
        server: async () =>
          (await import('./tools')).taxMcpFor(TAX_SERVER.name, {
            store,
            installed,
            now: () => core.clock.now(),
          }),
      },
    ],
  } satisfies Area & { ledgerYear(year: number): Promise<TaxState | null> }
}
