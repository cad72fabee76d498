import type { Outcome } from '../harness'
import type { SetupStatus, SetupTool } from '../setup'

export interface SetupMethods {
  'setup.status': (p: object) => SetupStatus
  'setup.install': (p: { tool: SetupTool }) => Outcome
}
