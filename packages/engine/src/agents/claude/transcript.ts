import { type FileHandle, open, readdir } from 'node:fs/promises'
import { join } from 'node:path'

/** Opens the program's record of a conversation; null if there is none. */
export const openTranscript = async (
  configDir: string,
  conversationId: string,
): Promise<FileHandle | null> => {
  if (!/^[A-Za-z0-9-]{8,80}$/.test(conversationId)) return null
  const projects = join(configDir, 'projects')
  for (const folder of await readdir(projects).catch(() => [])) {
    const file = await open(join(projects, folder, `${conversationId}.jsonl`)).catch(() => null)
    if (file) return file
  }
  return null
}
