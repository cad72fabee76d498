import type { WorkFile } from '@pelmoria/contract'
import { parseSheet, type SheetFile, type UnreadableSheet, unreadableSheet } from '../file/sheet-file'
import { applySheetOp, type SheetOp } from '../file/sheet-op'

export type Parsed = SheetFile | UnreadableSheet

/** The listed version, the one just saved and the one being saved. */
const KEPT_VERSIONS = 3

/**
 * Caches parsed files by their text. A saved sheet is then neither parsed nor computed again when it appears in the
 * list.
 */
export class SheetVersions {
  private readonly files = new Map<string, { text: string; sheet: Parsed }[]>()

  readonly read = ({ name, text }: Pick<WorkFile, 'name' | 'text'>): Parsed => {
    const sheet = this.files.get(name)?.find((version) => version.text === text)?.sheet ?? parseSheet(text)
    this.cache(name, text, sheet)
    return sheet
  }

  cache(name: string, text: string, sheet: Parsed): void {
    const others = this.files.get(name)?.filter((version) => version.sheet !== sheet) ?? []
    this.files.set(name, [{ text, sheet }, ...others].slice(0, KEPT_VERSIONS))
  }
}

/**
 * An edit that the listed file does not contain yet. The screen and the save both apply it, so the result is cached for
 * each version of the sheet.
 */
export class PendingEdit {
  private readonly results = new WeakMap<SheetFile, SheetFile>()
  private readonly ownResults = new WeakSet<SheetFile>()

  constructor(
    readonly name: string,
    private readonly op: SheetOp,
  ) {}

  applyTo(sheet: SheetFile): SheetFile {
    // The sheet may already be the result of this edit. Applying the edit again could add a second tab.
    if (this.ownResults.has(sheet)) return sheet
    const result = this.results.get(sheet) ?? applySheetOp(sheet, this.op)
    this.results.set(sheet, result)
    if (result !== sheet) this.ownResults.add(result)
    return result
  }

  /** Empty for an edit that is not typed text. */
  get typedText(): string {
    return this.op.op === 'set' ? this.op.value : ''
  }

  /** The typed text, if it can no longer be stored in the file. */
  lostTextIn(sheet: Parsed | undefined): string | undefined {
    const applies = (file: SheetFile) => this.ownResults.has(file) || this.applyTo(file) !== file
    return sheet && !unreadableSheet(sheet) && applies(sheet) ? undefined : this.typedText
  }
}
