import { expect, test } from 'vitest'
import { modCommandText, skillMenuOf } from './slash-menu'

const skill = (name: string, description = '', userInvocable = true) => ({ name, description, userInvocable })
const commands = [{ name: 'notes', text: '정리해 줘', label: '정리' }]
const LISTS = {
  skills: [
    skill('brief', 'Compact summary'),
    skill('Compact-notes'),
    skill('compare', '', false),
    skill('굽기'.normalize('NFD')),
  ],
  knownCommands: ['compact', 'brief'],
  commands,
}

// A "?" marks a row that Enter picks only after the person has moved to it.
test.for([
  ['', '/brief /Compact-notes /굽기'],
  ['굽', '/굽기'],
  ['COMP', '/Compact-notes /brief?'],
  ['compact', '/Compact-notes? /brief?'],
  ['brief', '/brief'],
  ['note', '/Compact-notes?'],
  ['notes', ''],
])('"/%s" offers "%s"', ([query = '', offered]) => {
  const { rows } = skillMenuOf(query, LISTS)
  const shown = rows.map(({ name, guess }) => (guess ? `${name}?` : name)).join(' ')
  expect(shown.normalize()).toBe(offered)
})

test.for([
  [' /notes ', '정리해 줘'],
  ['/notes  어제\n것만 ', '정리해 줘\n\n어제\n것만'],
  ['/Notes', undefined],
  ['/notes2', undefined],
])('the mod command in %j', ([typed = '', text]) => {
  expect(modCommandText(typed, commands)).toBe(text)
})
