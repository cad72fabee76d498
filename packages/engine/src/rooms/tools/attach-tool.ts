/*
 * Offers the tool that adds files to the answer to a room request. `attachFiles` checks the list,
 * the turn and the switch, then checks and reads the files one by one, and hands them to `attach`
 * in a single call at the end. A failure on the way throws, so none of the named files is passed
 * on.
 */
import type { Conversation } from '../../sessions'
import { toolServer } from '../../tool-servers'
import { readSized } from '../file-transfer'
import { ATTACH_WHY, checkAttachFile } from '../files/attached-files'
import { fileList } from '../files/file-card'
import { ROOM_ANSWER_SERVER } from '../server-names'
import type { Attached } from '../worker/answer-files'
import type { RoomAnswerFile } from '../worker/request-rows'
import { ROOM_ATTACH_COPY as COPY, FIELD_TEXTS, ROOM_ATTACH_INSTRUCTIONS, TOOL_TEXTS } from './texts'
import { pathList, toolAnswer } from './tool-answer'

interface AttachDeps {
  conversation: Pick<Conversation, 'cwd' | 'turn'>
  isSecret(path: string): boolean
  filesOn(): boolean
  attach(requestId: string, files: RoomAnswerFile[]): Attached
}

/** The tool with which a room's AI attaches files to its answer. */
export const roomAttachMcp = (deps: AttachDeps) =>
  toolServer(ROOM_ANSWER_SERVER, ROOM_ATTACH_INSTRUCTIONS, ({ tool, z }) => [
    tool('room_attach', TOOL_TEXTS.room_attach, { files: pathList(z, FIELD_TEXTS.attached) }, ({ files }) =>
      toolAnswer(attachFiles(deps, files)),
    ),
  ])

const attachFiles = async ({ conversation, isSecret, filesOn, attach }: AttachDeps, named: string[]) => {
  // Taken before any await, so the files go to the turn that made the call even if
  // `conversation.turn` is replaced meanwhile.
  const { cwd, turn } = conversation
  if (!fileList(named)) throw new Error(COPY.bad)
  // The tag is the request id that `attach` needs; a turn without one has no answer to add to.
  if (!turn?.tag) throw new Error(COPY.refused(ATTACH_WHY.no_turn))
  if (!filesOn()) throw new Error(COPY.off)

  const files: RoomAnswerFile[] = []
  for (const given of named) {
    const file = checkAttachFile(given, { cwd, since: turn.at, isSecret })
    if (!file.ok) throw new Error(COPY.file(given, ATTACH_WHY[file.why]))
    const { real, name, size } = file
    // The file can change after its check, so the read is given the checked size, and no result
    // means refusal.
    const read = await readSized(real, size)
    if (!read) throw new Error(COPY.file(given, COPY.changed))
    files.push({ real, name, size, sha256: read.sha256 })
  }

  const result = attach(turn.tag, files)
  if (!result.ok) throw new Error(COPY.refused(result.why))
  return COPY.kept(
    files.map(({ name }) => name),
    result.total,
  )
}
