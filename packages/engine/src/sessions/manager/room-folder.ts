import path from 'node:path'

const NO_FOLDER_NAME = /[/\\]|^\.{0,2}$/

/** The folder of a team's room on this PC. The id comes from outside, so it must not lead to another folder. */
export const roomFolder = (assistantDir: string, roomId: string): string => {
  if (NO_FOLDER_NAME.test(roomId)) throw new Error(`not a room: ${roomId}`)
  return path.join(assistantDir, 'rooms', roomId)
}
