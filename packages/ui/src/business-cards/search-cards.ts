import type { CardFields } from '@pelmoria/contract'

const NUMBERS = ['mobile', 'tel', 'fax'] as const
const SEARCHED = ['name', 'company', 'department', 'position', 'email', ...NUMBERS] as const
const DIGITS_MIN = 3

const digits = (text: string) => text.replace(/\D/g, '')

/** Three or more digits match a phone number regardless of its punctuation. */
export const searchCards = <Card extends CardFields>(
  cards: readonly Card[],
  query: string,
): readonly Card[] => {
  // File names copied on a Mac have decomposed Hangul syllables.
  const words = query.trim().normalize('NFC').toLowerCase()
  if (!words) return cards
  const number = digits(words)
  return cards.filter(
    (card) =>
      SEARCHED.some((field) => card[field].toLowerCase().includes(words)) ||
      (number.length >= DIGITS_MIN && NUMBERS.some((field) => digits(card[field]).includes(number))),
  )
}
