/*
 * Builds complete contract records for tests from fixed defaults. Each function spreads `fields`
 * last, so a given field wins, even an explicit `undefined`. The merge is shallow: a nested object
 * replaces the default one as a whole. Every call creates new objects and arrays, so tests share
 * no state through the defaults.
 */
import type {
  AccountView,
  ChatMessage,
  ConversationHistory,
  HarnessStatus,
  ProjectView,
  SessionView,
  SubagentView,
} from '@pelmoria/contract'

// Records as the engine returns them when nothing has happened yet. Tests override single fields.

export const projectView = (fields: Partial<ProjectView> = {}): ProjectView => ({
  id: 'shop',
  name: '가게',
  dir: '/가게',
  missing: false,
  github: null,
  lastActiveAt: null,
  tools: [],
  connectors: { claudeAi: false },
  starred: true,
  urgent: true,
  ...fields,
})

/**
 * Belongs to the default `projectView` through `projectId`. To change one part of `codeMode`, pass
 * all four.
 */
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

/**
 * Running by default, although the default session lists no subagents. Pass it in `subagents` to
 * attach it.
 */
export const subagentView = (fields: Partial<SubagentView> = {}): SubagentView => ({
  id: 'a1',
  title: '가격 비교',
  agentType: null,
  status: 'running',
  startedAt: 1,
  ...fields,
})

/**
 * Its key differs from that of `sessionView`, so pass `key` where the two must match.
 */
export const conversation = (fields: Partial<ConversationHistory> = {}): ConversationHistory => ({
  key: 'zun:pc',
  messages: [],
  phase: 'idle',
  held: 0,
  background: 0,
  accountId: null,
  createdFiles: [],
  approvals: [],
  todos: [],
  ...fields,
})

export const message = (fields: Partial<ChatMessage> = {}): ChatMessage => ({
  id: 'm1',
  role: 'assistant',
  text: '',
  ts: 1,
  ...fields,
})

export const accountView = (fields: Partial<AccountView> = {}): AccountView => ({
  id: 'a',
  label: 'A',
  emailMasked: 'an***@example.com',
  status: 'active',
  limitedUntil: null,
  usagePct: null,
  ...fields,
})

/**
 * `version` equals `pinned` for graphify; override the whole object to test a mismatch.
 */
export const harnessStatus = (fields: Partial<HarnessStatus> = {}): HarnessStatus => ({
  enabled: true,
  experience: true,
  dir: '/plugin',
  uv: { installed: true, version: '0.9.0' },
  codex: { installed: true, version: '0.50.0' },
  graphify: { installed: true, version: '1.0.0', pinned: '1.0.0' },
  gemini: { installed: true, version: '1.0.0', keySet: false, keyEditable: true },
  graphs: [],
  lessons: [],
  ...fields,
})
