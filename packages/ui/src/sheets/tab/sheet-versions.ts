import type { WorkFile } from '@pelmoria/contract'
import { parseSheet, type SheetFile, type UnreadableSheet } from '../file/sheet-file'
import { applySheetOp, type SheetOp } from '../file/sheet-op'

export type Parsed = SheetFile | UnreadableSheet

/** The listed version, the one just saved and the one being saved. */
const KEPT_VERSIONS = 3

/** The same text gives the same object, so a saved sheet is neither parsed nor computed again when the list brings it. */
export class SheetVersions {
  private readonly files = new Map<string, { text: string; sheet: Parsed }[]>()

  readonly read = ({ name, text }: Pick<WorkFile, 'name' | 'text'>): Parsed => {
    const sheet = this.files.get(name)?.find((version) => version.text === text)?.sheet ?? parseSheet(text)
    this.keep(name, text, sheet)
    return sheet
  }

  keep(name: string, text: string, sheet: Parsed): void {
    const others = this.files.get(name)?.filter((version) => version.sheet !== sheet) ?? []
    this.files.set(name, [{ text, sheet }, ...others].slice(0, KEPT_VERSIONS))
  }
}

/** An edit that the list does not show yet. The screen and the save share what it makes of each version. */
export class PendingEdit {
  private readonly results = new WeakMap<SheetFile, SheetFile>()

  constructor(
    readonly name: string,
    private readonly op: SheetOp,
  ) {}

  on(sheet: SheetFile): SheetFile {
    const result = this.results.get(sheet) ?? applySheetOp(sheet, this.op)
    // The list may bring the result before the save has answered, and a tab must not be added twice.
    this.results.set(sheet, result).set(result, result)
    return result
  }
}
