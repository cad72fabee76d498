import { mkdirSync, renameSync, rmdirSync } from 'node:fs'
import path from 'node:path'
import { LAYOUTS_DIR, THEMES_DIR } from '@pelmoria/contract'
import { entryStatus, linkOnTheWay } from '../../core'
import { designDir, readStylesheet, themesDir } from '../../design'
import { frameFiles, placeFile, readFrameFile } from '../../frames'
import { IMPORT_COPY } from '../texts'
import { canvasDeckFiles } from './canvas-decks'
import type { CanvasSource } from './canvas-source'

const IMPORTED_DIR = '.imported'

/** Whether a frame that stays on the canvas uses the theme. An unreadable frame counts as using it. */
const linkedElsewhere = (cwd: string, theme: string): boolean =>
  frameFiles(designDir(cwd)).some(
    (name) => readFrameFile(designDir(cwd), name)?.raw.includes(`${THEMES_DIR}/${theme}.css`) ?? true,
  )

/** Moves the files of an imported deck from the canvas into a folder that is never emptied. */
export class ImportedOriginals {
  private readonly dir: string
  private readonly moves: { from: string; to: string }[] = []

  constructor(
    private readonly source: CanvasSource,
    tag: string,
  ) {
    this.dir = path.join(designDir(source.cwd), IMPORTED_DIR, `${tag}-${source.deck}`)
  }

  /** Returns false when the agent has changed or added a file of the deck since it was read. */
  moveAside(): boolean {
    const { cwd, deck, pages, theme, themeCss } = this.source
    if (linkOnTheWay(cwd, this.dir)) throw new Error(IMPORT_COPY.noFolder)
    mkdirSync(this.dir, { recursive: true })
    for (const { name, raw } of pages) {
      this.move(designDir(cwd), this.dir, name)
      if (readFrameFile(this.dir, name)?.raw !== raw) return false
    }
    const mustMoveTheme = theme === deck && themeCss !== null && !linkedElsewhere(cwd, deck)
    return (!mustMoveTheme || this.moveTheme()) && !canvasDeckFiles(cwd).has(deck)
  }

  /** Moves the files back. Overwrites nothing: a file whose old name is taken stays in the new folder. */
  restore(): void {
    const steps = this.moves.reverse().map(({ from, to }) => () => {
      if (!entryStatus(to)?.isDirectory()) placeFile(to, from, true)
      else if (!entryStatus(from)) renameSync(to, from)
    })
    const tidy = [path.join(this.dir, THEMES_DIR), this.dir].map((dir) => () => rmdirSync(dir))
    for (const step of [...steps, ...tidy]) {
      try {
        step()
      } catch {
        // Still move the other files back.
      }
    }
  }

  /** Returns false when the agent has changed the theme or a layout since it was read. */
  private moveTheme(): boolean {
    const { cwd, deck, themeCss, layouts } = this.source
    const themes = path.join(this.dir, THEMES_DIR)
    mkdirSync(themes)
    if (readStylesheet(cwd, this.move(themesDir(cwd), themes, `${deck}.css`)) !== themeCss) return false
    if (layouts.length === 0) return true
    const moved = path.join(this.move(themesDir(cwd), themes, deck), LAYOUTS_DIR)
    return layouts.every(({ fileName, raw }) => readFrameFile(moved, fileName)?.raw === raw)
  }

  private move(fromDir: string, toDir: string, name: string): string {
    const [from, to] = [path.join(fromDir, name), path.join(toDir, name)]
    renameSync(from, to)
    this.moves.push({ from, to })
    return to
  }
}
