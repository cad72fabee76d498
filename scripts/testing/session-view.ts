import type { SessionView } from '@pelmoria/contract'

/** A conversation in which nothing has happened yet, but for what the test says. */
export const sessionView = (fields: Partial<SessionView> = {}): SessionView => ({
  key: 's1',
  projectId: 'shop',
  title: '메뉴',
  phase: 'idle',
  updatedAt: 1,
  accountId: null,
  subagents: [],
  workflows: [],
  workflowMode: false,
  workflowSetting: 'off',
  codeMode: { on: false, locked: false, active: null, blocked: null },
  codeSetting: 'off',
  brief: null,
  archivedAt: null,
  lastTurnFailed: false,
  ...fields,
})
