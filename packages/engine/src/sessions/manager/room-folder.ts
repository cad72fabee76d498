import path from 'node:path'

const NO_FOLDER_NAME = /[/\\]|^\.{0,2}$/

/** The folder that a team's room has on this PC. Its id comes from outside and must not lead elsewhere. */
export const roomFolder = (assistantDir: string, roomId: string): string => {
  if (NO_FOLDER_NAME.test(roomId)) throw new Error(`not a room: ${roomId}`)
  return path.join(assistantDir, 'rooms', roomId)
}
