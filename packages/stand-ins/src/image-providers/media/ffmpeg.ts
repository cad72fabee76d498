import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { runProcess } from '@pelmoria/engine/basics'
import { Refused } from '../provider-requests'

/** Converts a file with ffmpeg; undefined if ffmpeg is not installed. */
export const convert = async (input: Buffer, args: string[], ending: string): Promise<Buffer | undefined> => {
  const folder = await mkdtemp(path.join(tmpdir(), 'pelmoria-provider-'))
  const [source, made] = [path.join(folder, 'source'), path.join(folder, `made.${ending}`)]
  try {
    await writeFile(source, input)
    const run = await runProcess('ffmpeg', ['-v', 'error', '-i', source, ...args, made]).catch(
      () => undefined,
    )
    if (run && run.code !== 0) throw new Refused(400, `The file cannot be used. ${run.stderr}`)
    return run && (await readFile(made))
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}
