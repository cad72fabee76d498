/*
 * Opens an engine on a temporary folder, writes the files of one deck into it if there are any,
 * and returns shortcuts for that deck. Tests change slides through the engine's methods, then
 * compare the outline or the files on disk, which `readFiles` collects into one flat record.
 */
import { mkdirSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import {
  listedSlides,
  type MethodParams,
  type MethodResult,
  SLIDES_DIR,
  type SlideAction,
  type SlidesMethods,
  slideOpFor,
} from '@pelmoria/contract'
import { writeFiles } from '@pelmoria/stand-ins/idle-repository'
import type { EngineWorld } from '../src/assembly/engine-world'
import { openEngine } from './open-engine'
import { tempFolder } from './temp-db'

export type Files = Record<string, string | Buffer>

/** All files in the folder and its subfolders: relative path and text. */
export const readFiles = (dir: string, prefix = ''): Record<string, string> =>
  Object.assign(
    {},
    ...readdirSync(dir, { withFileTypes: true }).map((entry) => {
      // A file `b.md` in folder `a` gets the key `a/b.md`, and an empty folder leaves no key.
      // Links aren't followed, even those that lead to a folder.
      const [file, name] = [join(dir, entry.name), prefix + entry.name]
      if (entry.isDirectory()) return readFiles(file, `${name}/`)
      return { [name]: entry.isFile() ? readFileSync(file, 'utf8') : '(a link)' }
    }),
  )

/** An engine whose assistant has a deck "q3" with these files. */
export const openDeck = (files: Files | null, world: Partial<EngineWorld> = {}) => {
  const data = tempFolder()
  const engine = openEngine(data, world)
  const sessionKey = 'zun:pc'
  const cwd = join(data, 'assistant')
  const root = join(cwd, SLIDES_DIR)
  const dir = join(root, 'q3')
  // `{}` creates an empty deck folder, but `null` creates none, and `files()` then throws until
  // something else has created it.
  if (files) {
    mkdirSync(dir, { recursive: true })
    writeFiles(dir, files)
  }

  /** `params` is untyped, so that tests can send invalid ones. */
  const call = <M extends keyof SlidesMethods>(method: M, params = {}): Promise<MethodResult<M>> =>
    engine.call(method, { sessionKey, deck: 'q3', ...params } as MethodParams<M>)
  const slides = async () => (await call('slides.outline')).slides
  // The outline is fetched anew for each action, because the operation is built from the slides as
  // they are now.
  const act = async (action: SlideAction) =>
    call('slides.slide', { op: slideOpFor(action, 'q3', await slides()) })
  const listed = async () => listedSlides(await slides())
  return { engine, data, sessionKey, cwd, root, dir, call, slides, listed, act, files: () => readFiles(dir) }
}
