import { randomInt } from 'node:crypto'

/** Without I, O, l, 0 and 1, which look alike. */
const PASSWORD_CLASSES = ['ABCDEFGHJKLMNPQRSTUVWXYZ', 'abcdefghijkmnopqrstuvwxyz', '23456789', '!@#$%*-_=+?']

const pick = (characters: string): string => characters.charAt(randomInt(characters.length))

/** A random password with at least one character of each class. */
export const generatePassword = (length = 20): string => {
  const all = PASSWORD_CLASSES.join('')
  const picked = Array.from({ length }, (_, at) => pick(PASSWORD_CLASSES[at] ?? all))
  const shuffled: string[] = []
  while (picked.length > 0) shuffled.push(...picked.splice(randomInt(picked.length), 1))
  return shuffled.join('')
}
