/*
 * Maps two setup calls to their parameter and result types.
 */
import type { Outcome } from '../agents/harness'
import type { SetupStatus, SetupTool } from '../agents/setup'

export interface SetupMethods {
  'setup.status': (p: object) => SetupStatus
  'setup.install': (p: { tool: SetupTool }) => Outcome
}
