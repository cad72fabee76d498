// Korean fonts from Debian's packages, and font files created from them.
import { readFileSync } from 'node:fs'
import { testWith } from './test-with'

export const NANUM = '/usr/share/fonts/truetype/nanum/NanumGothic.ttf'
export const NANUM_BOLD = '/usr/share/fonts/truetype/nanum/NanumGothicBold.ttf'
/** A font collection with ten faces. */
export const NOTO = '/usr/share/fonts/opentype/noto/NotoSansCJK-Regular.ttc'

export const testWithFonts = testWith(NANUM, NOTO)

/** Combines the faces of several font files in one collection. */
export const fontCollection = (...files: string[]): Buffer => {
  const header = Buffer.alloc(12 + 4 * files.length)
  header.write('ttcf\0\x01\0\0', 'latin1')
  header.writeUInt32BE(files.length, 8)
  const parts = [header]
  let start = header.length
  for (const [i, file] of files.entries()) {
    const font = readFileSync(file)
    header.writeUInt32BE(start, 12 + 4 * i)
    const tables = font.readUInt16BE(4)
    // Table offsets count from the start of the whole file, so add the font's position in it.
    for (let at = 20; at < 12 + 16 * tables; at += 16) font.writeUInt32BE(font.readUInt32BE(at) + start, at)
    parts.push(font)
    start += font.length
  }
  return Buffer.concat(parts)
}

/**
 * A variable font whose "A" is a bar. It is 50 units wide at the default weight of 100, and one unit wider for each
 * unit of weight.
 */
export const VARIABLE = Buffer.from(
  `
AAEAAAALAIAAAwAwY21hcAAMAJQAAAFAAAAANGZ2YXJ7xWmSAAACLAAAACRnbHlm8sunSAAAAXwAAAAYZ3ZhciedIcMAAAJQAAAALmhlYWQt
9TLsAAAAvAAAADZoaGVhA1QG2AAAAPQAAAAkaG10eAPoAAAAAAE4AAAABmxvY2EADAAAAAABdAAAAAZtYXhwAAQABgAAARgAAAAgbmFtZTWW
msUAAAGUAAAAeHBvc3QAAwAAAAACDAAAACAAAQAAAAEAACTT9+FfDzz1AAMD6AAAAADnVneoAAAAAOdWd6gAAAAAADICvAAAAAMAAgAAAAAA
AAABAAADIP84AAAD6AAAA7YAMgABAAAAAAAAAAAAAAAAAAAAAQABAAAAAgAEAAEAAAAAAAIAAAAAAAAAAAAAAAAAAAAAA+gAAAAAAAAAAAAC
AAAAAwAAABQAAwABAAAAFAAEACAAAAAEAAQAAQAAAEH//wAAAEH////AAAEAAAAAAAAAAAAMAAAAAQAAAAAAMgK8AAMAADERMxEyArz9RAAA
AAAGAE4AAQAAAAAAAQABAAAAAQAAAAAAAgAHAAEAAQAAAAABAAAGAAgAAwABBAkAAQACAA4AAwABBAkAAgAOABAAAwABBAkBAAAMAB5WUmVn
dWxhcldlaWdodABWAFIAZQBnAHUAbABhAHIAVwBlAGkAZwBoAHQAAwAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAABAAAAEAACAAEA
FAAAAAh3Z2h0AGQAAABkAAADhAAAAAABAAABAAAAAQAAAAAAGgACAAAAAAAaAAAAAAAKgAEACgAIgABAAACBQQMgAyCDhwAAAA==
`,
  'base64',
)
