// Checks what a file may contain after a proposed change.
import { isDeepStrictEqual } from 'node:util'
import { isRecord } from '@pelmoria/contract'
import { readIn } from '../../lessons'
import { AGENTS_IMPORT, AGENTS_MD, CLAUDE_MD, isCode, isRules, isTarget, SKILL } from './file-classes'
import { DIFF_CHARS, MAX_RULE_CHARS, RULES_MAX_CHARS } from './limits'
import { changeText } from './line-diff'
import { EVOLVE_COPY as COPY } from './texts'

/** The only key that may change in each of these files. */
const JSON_KEY: Record<string, 'hooks' | 'scripts'> = {
  '.claude/settings.json': 'hooks',
  'package.json': 'scripts',
}
const SKILL_KEYS = ['name', 'description']
const HOOK_EVENTS = `PreToolUse PostToolUse PostToolUseFailure PostToolBatch Notification UserPromptSubmit
  UserPromptExpansion SessionStart SessionEnd Stop StopFailure Interrupt SubagentStart SubagentStop PreCompact
  PostCompact PreModelSwitch PostModelSwitch PermissionRequest PermissionDenied Setup TeammateIdle TaskCreated
  TaskCompleted Elicitation ElicitationResult ConfigChange WorktreeCreate WorktreeRemove InstructionsLoaded
  CwdChanged FileChanged DirectoryAdded MessageDisplay PreSkillShellCommand`.split(/\s+/)

const hasOnly = (value: unknown, ...keys: string[]): value is Record<string, unknown> =>
  isRecord(value) && Object.keys(value).every((key) => keys.includes(key))

const isPlainHook = (hook: unknown): boolean =>
  hasOnly(hook, 'type', 'command', 'timeout') &&
  hook.type === 'command' &&
  typeof hook.command === 'string' &&
  hook.command.trim() !== '' &&
  (hook.timeout === undefined || (Number.isFinite(hook.timeout) && Number(hook.timeout) > 0))

const isPlainGroup = (group: unknown): boolean =>
  hasOnly(group, 'matcher', 'hooks') &&
  (group.matcher === undefined || typeof group.matcher === 'string') &&
  Array.isArray(group.hooks) &&
  group.hooks.length > 0 &&
  group.hooks.every(isPlainHook)

/** Accepts only hooks that run a command, without unknown fields. */
const plainHooks = (value: unknown): boolean =>
  value === undefined ||
  (hasOnly(value, ...HOOK_EVENTS) &&
    Object.values(value).every((groups) => Array.isArray(groups) && groups.every(isPlainGroup)))

const plainScripts = (value: unknown): boolean =>
  value === undefined ||
  (isRecord(value) && Object.values(value).every((script) => typeof script === 'string'))

/**
 * A skill may be written without asking, so it may not run anything: front-matter keys other than `SKILL_KEYS` could
 * add hooks and permissions, and !`…` runs a command.
 */
const plainSkill = (content: string): boolean => {
  if (/\r(?!\n)|!`|`!/.test(content)) return false
  const [, head = ''] = /^---\r?\n(.*?)\r?\n---[ \t]*(?:\r?\n|$)/s.exec(content) ?? []
  const keys = head
    .split(/\r?\n/)
    .filter((line) => line.trim() !== '')
    .map((line) => /^([a-z]+):[ \t]+\S/.exec(line)?.[1] ?? '')
  return keys.every((key) => SKILL_KEYS.includes(key)) && keys.includes('description')
}

const parseObject = (text: string): Record<string, unknown> | null => {
  try {
    const value: unknown = JSON.parse(text)
    return isRecord(value) ? value : null
  } catch {
    return null
  }
}

/**
 * The reason to refuse a JSON file's new content, or null. In the files of `JSON_KEY`, only the key named there may
 * change.
 */
const jsonProblem = (file: string, content: string, current: string | null): string | null => {
  const after = parseObject(content)
  if (!after) return COPY.json
  const key = JSON_KEY[file]
  if (!key) return null
  if (current === null && key === 'scripts') return COPY.jsonKeys(key)
  const before = parseObject(current ?? '{}')
  if (!before) return COPY.json
  if (!isDeepStrictEqual({ ...before, [key]: null }, { ...after, [key]: null })) return COPY.jsonKeys(key)
  return (key === 'hooks' ? plainHooks : plainScripts)(after[key]) ? null : COPY.jsonShape(key)
}

/** Claude reads only CLAUDE.md. If both files exist, CLAUDE.md must import AGENTS.md. */
const ignoresAgentsMd = (dir: string, file: string, content: string): boolean => {
  const claude = file === CLAUDE_MD ? content : readIn(dir, CLAUDE_MD)
  const hasAgents = file === AGENTS_MD || readIn(dir, AGENTS_MD) !== null
  return hasAgents && claude !== null && !claude.includes(AGENTS_IMPORT)
}

/** The reason why the file may not get this content, or null. */
export const contentProblem = (
  dir: string,
  file: string,
  content: string,
  current: string | null,
): string | null => {
  if (!isTarget(file) && !isCode(file)) return COPY.badTarget
  if (content.trim() === '' || content.length > MAX_RULE_CHARS) return COPY.empty
  const json = file.endsWith('.json') && jsonProblem(file, content, current)
  if (json) return json
  if (isCode(file) && changeText(current, content).length > DIFF_CHARS) return COPY.codeLong
  if (SKILL.test(file) && !plainSkill(content)) return COPY.skillHead
  if (!isRules(file)) return null
  if (content.length > Math.max(RULES_MAX_CHARS, current?.length ?? 0)) return COPY.rulesLong(RULES_MAX_CHARS)
  return ignoresAgentsMd(dir, file, content) ? COPY.claudeMd : null
}
