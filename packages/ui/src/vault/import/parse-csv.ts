/** The records of a CSV text, without blank lines; null if a quote is not closed. */
export const parseCsv = (csv: string): string[][] | null => {
  const text = csv.replace(/^\uFEFF/, '')
  const records: string[][] = []
  let record: string[] = []
  let cell = ''
  let quoted = false

  const endCell = () => {
    record.push(cell)
    cell = ''
  }
  const endRecord = () => {
    endCell()
    if (record.length > 1 || record[0] !== '') records.push(record)
    record = []
  }

  for (let at = 0; at < text.length; at++) {
    const character = text[at]
    if (quoted) {
      if (character !== '"') cell += character
      else if (text[at + 1] === '"') cell += text[++at]
      else quoted = false
    } else if (character === '"' && cell === '') quoted = true
    else if (character === ',') endCell()
    else if (character === '\r' || character === '\n') endRecord()
    else cell += character
  }
  if (quoted) return null
  endRecord()
  return records
}
