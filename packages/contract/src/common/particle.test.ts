/*
 * Checks that the particle follows the name's last spoken sound, so closing quotes, brackets and
 * emoji at the end change nothing.
 */
import { expect, test } from 'vitest'
import { withParticle } from './particle'

const VOWEL = ['를', '가', '는', '와', '로'] as const
const CONSONANT = ['을', '이', '은', '과', '으로'] as const
/**
 * Differs from CONSONANT only in the last entry: ㄹ takes 로, not 으로.
 */
const RIEUL = ['을', '이', '은', '과', '로'] as const

test.each([
  [
    VOWEL,
    [
      '타모',
      '메뉴 (새 가게)!',
      'pelmoria',
      'Claude',
      'GPT',
      'gh',
      'A',
      'me',
      'server',
      'test',
      'A2',
      '9',
      '',
      '🙂',
    ],
  ],
  [
    CONSONANT,
    [
      '기본',
      '"결혼식" 🙂',
      '기본'.normalize('NFD'),
      'M',
      'N',
      'kim',
      'git',
      'GitHub',
      'app',
      'Chrome',
      '3',
      '10',
    ],
  ],
  [RIEUL, ['할 일', 'L', 'PR', 'mail', 'Google', 'A1', 'ABCD-1238']],
])('%j follow %j', (fitting, names) => {
  for (const name of names) {
    // Either form may be passed in, so both lists must give the same result.
    for (const given of [VOWEL, CONSONANT]) {
      expect(given.map((form) => withParticle(name, form))).toEqual(fitting.map((form) => name + form))
    }
  }
})
