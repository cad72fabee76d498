import type { HarnessStatus, Outcome } from '../agents/harness'

export interface HarnessMethods {
  'harness.status': (p: object) => HarnessStatus
  'harness.setEnabled': (p: { enabled: boolean }) => { ok: true }
  'harness.setExperience': (p: { enabled: boolean }) => { ok: true }
  /** Installs the program that builds the projects' knowledge graphs. */
  'harness.install': (p: object) => Outcome
  /** Installs the plug-in into the Claude program that the person uses in a terminal. */
  'harness.installTerminal': (p: object) => Outcome
  'harness.setGeminiKey': (p: { key: string }) => Outcome
  'harness.clearGeminiKey': (p: object) => Outcome
  /** Answers at once; the graph is built in the background. */
  'harness.buildGraph': (p: { projectId: string }) => { ok: true }
}
