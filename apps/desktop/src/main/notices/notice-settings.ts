import path from 'node:path'
import { cut, fields, type NoticeKind, type NoticeSwitches } from '@pelmoria/contract'
import { readJson, writePrivateFile } from '@pelmoria/engine/basics'

/** The notice switches, stored in notices.json. A switch is on unless the file says false. */
export const noticeSettings = (dataDir: string) => {
  const file = path.join(dataDir, 'notices.json')
  const { rooms, waits, popup } = fields(readJson(file))
  let switches: NoticeSwitches = { rooms: rooms !== false, waits: waits !== false, popup: popup !== false }

  return {
    get: (): NoticeSwitches => switches,
    /** If saving fails, the new value still holds until the application ends. */
    set: (kind: NoticeKind, on: boolean): void => {
      switches = { ...switches, [kind]: on }
      try {
        writePrivateFile(file, JSON.stringify(switches))
      } catch (error) {
        console.error(`[notices] not saved: ${cut(String(error), 200)}`)
      }
    },
  }
}
