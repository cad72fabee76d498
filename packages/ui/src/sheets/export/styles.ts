/*
 * Collects the distinct pairs of bold and number format that cells ask for, and writes them as the
 * style tables of a workbook. The caller trades a cell's format for an index, and toXml lists the
 * pairs in the same order, so an index is the position of its xf in cellXfs. Call toXml after the
 * last styleIndex, or later pairs are missing from the XML.
 */
import type { CellFormat, NumFormat } from '../file/cell-format'
import { element } from './xml'

/**
 * Ids from 164 are for custom formats, so 164 and 165 need their numFmt entries in toXml. The
 * lower ids are built into the file format.
 */
const NUM_FMT: Record<NumFormat, number> = { number: 3, krw: 164, usd: 165, percent: 10, date: 14, text: 49 }

const FONT = '<sz val="11"/><name val="Calibri"/>'

const counted = (name: string, items: string[]) => element(name, { count: items.length }, items)

/** A workbook's styles, numbered in the order of their first use. */
export class Styles {
  /**
   * Index 0 must stay the plain style, since worksheet leaves out the style attribute for 0.
   */
  private readonly used = [{ bold: false, numFmtId: 0 }]

  styleIndex({ bold = false, num }: CellFormat): number {
    const numFmtId = num ? NUM_FMT[num] : 0
    const known = this.used.findIndex((style) => style.bold === bold && style.numFmtId === numFmtId)
    // push returns the new length: a first bold cell makes it 2 and gets index 1.
    return known >= 0 ? known : this.used.push({ bold, numFmtId }) - 1
  }

  /** The content of the styles part. */
  toXml(): string[] {
    const cellXfs = this.used.map(({ bold, numFmtId }) =>
      element('xf', {
        numFmtId,
        fontId: bold ? 1 : 0,
        fillId: 0,
        borderId: 0,
        xfId: 0,
        applyNumberFormat: numFmtId === 0 ? undefined : 1,
        applyFont: bold ? 1 : undefined,
      }),
    )
    return [
      counted('numFmts', [
        element('numFmt', { numFmtId: NUM_FMT.krw, formatCode: '"₩"#,##0' }),
        element('numFmt', { numFmtId: NUM_FMT.usd, formatCode: '"$"#,##0.00' }),
      ]),
      counted('fonts', [`<font>${FONT}</font>`, `<font><b/>${FONT}</font>`]),
      counted(
        'fills',
        ['none', 'gray125'].map((pattern) => `<fill><patternFill patternType="${pattern}"/></fill>`),
      ),
      counted('borders', ['<border/>']),
      counted('cellStyleXfs', ['<xf numFmtId="0" fontId="0" fillId="0" borderId="0"/>']),
      counted('cellXfs', cellXfs),
      counted('cellStyles', ['<cellStyle name="Normal" xfId="0" builtinId="0"/>']),
    ]
  }
}
