import { isDeviceName } from '@pelmoria/contract'

const NAME_MAX = 120
const FORBIDDEN = /^\.|\.\.|[\\/<>:"|?*\p{Cc}]/u

/** The trimmed name if it has this extension and is a valid file name on every operating system. */
export const fileName = (raw: unknown, ext: string): string | undefined => {
  if (typeof raw !== 'string') return undefined
  const name = raw.trim()
  const plain = !FORBIDDEN.test(name) && !isDeviceName(name) && [...name].length <= NAME_MAX
  return plain && name.toLowerCase().endsWith(`.${ext}`) ? name : undefined
}

export const docName = (raw: unknown): string | undefined => fileName(raw, 'md')
