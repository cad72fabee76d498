import { plainName } from '@pelmoria/contract'
import type { SecretPaths } from '../check/secret-paths'
import { textField, writtenPath } from '../check/tool-input'
import {
  AUTOMATION_CHANGES,
  READ_TOOLS,
  ROOM_ATTACH,
  ROOM_FILE_GET,
  ROOM_POST,
  SHELL_TOOLS,
  TERMINAL_TOOLS,
  WRITE_TOOLS,
} from '../check/tool-names'
import { roomAttachCard } from '../room-files/attached-files'
import { roomFilesCard } from '../room-files/posted-files'
import { automationAsk, type SavedAutomation, terminalAsk } from './call-questions'
import { toolSummary } from './tool-summary'
import { downloadLine } from './tool-texts'

/** Where the details of a card come from. An optional one belongs to a service that may be absent. */
export interface CardSources {
  cwd: string
  kind: string
  secrets: SecretPaths
  automation?(id: string): SavedAutomation | null
  describeSchedule?(schedule: string): string
  /** Recipients, copies and attachments of a mail that goes out. */
  mailCardBody?(tool: string, input: unknown, cwd: string): string | null
  /** When the turn began that answers a room's request; none outside such a turn. */
  roomTurnSince?: number
}

/** The text of a call's card: one line that names it, and below what the person must see to decide. */
export const callCard = (tool: string, input: unknown, sources: CardSources): string => {
  const lines = [toolSummary(tool, input), ...moreLines(tool, input, sources)]
  const summary = lines.filter(Boolean).join('\n')

  if (TERMINAL_TOOLS.includes(tool)) return terminalAsk(tool, input)
  if (tool === ROOM_ATTACH) {
    const { cwd, secrets, roomTurnSince: since = null } = sources
    return roomAttachCard(input, { cwd, since, isSecret: (path) => secrets.secretPath(path) })
  }
  if (AUTOMATION_CHANGES.includes(tool)) {
    return automationAsk(tool, input, summary, {
      saved: (id) => sources.automation?.(id) ?? null,
      describeSchedule: (schedule) => sources.describeSchedule?.(schedule) ?? schedule,
    })
  }
  return summary
}

const moreLines = (tool: string, input: unknown, sources: CardSources): (string | null | undefined)[] => {
  const { cwd, secrets } = sources
  if (tool === ROOM_POST) {
    const rules = { cwd, home: secrets.paths.home, isSecret: (path: string) => secrets.secretPath(path) }
    return [textField(input, 'body').trim(), roomFilesCard(input, rules)]
  }
  if (tool === ROOM_FILE_GET) return [downloadLine(secrets.paths.inHome('Downloads', 'pelmoria'))]
  if (tool === 'ExitPlanMode') return [textField(input, 'plan').trim()]
  if (tool === 'Workflow') return [textField(input, 'script').trim()]
  if (SHELL_TOOLS.includes(tool)) {
    const command = textField(input, 'command')
    const folder = textField(input, 'cwd')
    return [
      // The people in a room see nothing of the call but this text.
      sources.kind === 'room' && !toolSummary(tool, input).endsWith(command) ? command : null,
      // Elsewhere the same words may hit other files.
      folder && folder !== cwd ? `폴더: ${plainName(folder)}` : null,
    ]
  }
  // For the same reason they need the whole path: the line above has only the file's name.
  if (sources.kind === 'room' && [...READ_TOOLS, ...WRITE_TOOLS].includes(tool)) return [writtenPath(input)]
  return [sources.mailCardBody?.(tool, input, cwd)]
}
