// Independent programs that read our exported files.
import { execFile } from 'node:child_process'
import path from 'node:path'
import { pathToFileURL } from 'node:url'
import { promisify } from 'node:util'

/** The tests are skipped if one of these is missing. For `testWith`. */
export const JUDGE_NEEDS = ['pdftoppm', 'pdftotext', 'loimpress', 'ffmpeg']

const [WIDTH, HEIGHT] = [240, 135]
/**
 * A colour value (0 to 255) that differs by no more than this counts as equal, since every program smooths the edges of
 * letters differently.
 */
const VISIBLE = 48

const run = async (program: string, ...args: string[]) =>
  (await promisify(execFile)(program, args, { encoding: 'buffer', maxBuffer: 2 ** 28 })).stdout

/** Prints files of one folder with LibreOffice, each to a PDF beside it. */
export const printWithOffice = (folder: string, ...names: string[]) => {
  const profile = `-env:UserInstallation=${pathToFileURL(path.join(folder, 'office'))}`
  const files = names.map((name) => path.join(folder, name))
  return run('loimpress', profile, '--headless', '--convert-to', 'pdf', '--outdir', folder, ...files)
}

/** The text of each page. */
export const pdfTexts = async (pdf: string): Promise<string[]> =>
  String(await run('pdftotext', pdf, '-'))
    .split('\f')
    .slice(0, -1)

/** Returns the pictures whose paths match the pattern, scaled down and in the order of their names. */
export const smallPictures = async (pattern: string): Promise<Buffer[]> => {
  const shrink = ['-vf', `scale=${WIDTH}:${HEIGHT}:flags=area`, '-f', 'rawvideo', '-pix_fmt', 'rgb24']
  const all = await run('ffmpeg', '-v', 'error', '-pattern_type', 'glob', '-i', pattern, ...shrink, '-')
  const size = WIDTH * HEIGHT * 3
  return Array.from({ length: all.length / size }, (_, at) => all.subarray(at * size, (at + 1) * size))
}

export const pdfPictures = async (pdf: string): Promise<Buffer[]> => {
  await run('pdftoppm', '-q', '-r', '96', '-jpeg', pdf, pdf)
  return smallPictures(`${pdf}-*.jpg`)
}

/** The share of colour values that differ between two small pictures. */
export const difference = (one: Buffer, other: Buffer = Buffer.alloc(0)): number =>
  one.reduce((count, value, at) => count + (Math.abs(value - (other[at] ?? -255)) > VISIBLE ? 1 : 0), 0) /
  one.length
