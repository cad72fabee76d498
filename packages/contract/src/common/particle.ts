/** Each particle's form after a consonant and after a vowel. */
const PAIRS = [
  ['을', '를'],
  ['이', '가'],
  ['은', '는'],
  ['과', '와'],
  ['으로', '로'],
] as const

export type Particle = (typeof PAIRS)[number][number]

/** ㄹ counts as a consonant, except before 으로. */
type LastSound = 'vowel' | 'rieul' | 'consonant'

/**
 * The form of a Korean particle that fits the name's last sound; `form` may be either one. Returns the particle alone,
 * since a closing quotation mark may stand between the name and the particle.
 */
export const particle = (name: string, form: Particle): Particle => {
  const [closed, open] = PAIRS.find((pair) => pair.some((one) => one === form)) ?? [form, form]
  const sound = lastSound(name)
  return sound === 'vowel' || (sound === 'rieul' && closed === '으로') ? open : closed
}

/** The name followed by the fitting form of the particle. */
export const withParticle = (name: string, form: Particle): string => name + particle(name, form)

const FIRST_SYLLABLE = 0xac00
/** Unicode orders Hangul syllables by their 28 final consonants: 0 is none, 8 is ㄹ. */
const FINALS = 28
const RIEUL = 8

const lastSound = (name: string): LastSound => {
  // Ignore punctuation and symbols, which are not spoken. Compose the letters, since macOS decomposes file names.
  const word =
    name
      .normalize('NFC')
      .match(/[가-힣]|\d|[A-Z]?[a-z]+|[A-Z]/g)
      ?.at(-1) ?? ''
  if (!/[가-힣]/.test(word)) return latinSound(word.toLowerCase())
  const final = (word.charCodeAt(0) - FIRST_SYLLABLE) % FINALS
  if (final === 0) return 'vowel'
  return final === RIEUL ? 'rieul' : 'consonant'
}

/**
 * The last sound of a digit as Korean reads it, or of a letter or English word as Hangul usually spells it (a guess).
 */
const latinSound = (word: string): LastSound => {
  if (/^[178r]$|l$|.le$/.test(word)) return 'rieul'
  return /^[036]$|[mn]$|ng$|ck$|[aeiou][mn]e$|(^|[^aeiou])[aeiou](pp?|[bckt])$|ook$/.test(word)
    ? 'consonant'
    : 'vowel'
}
