import { afterEach, expect, test, vi } from 'vitest'
import { cardPlaceOf } from './draft-key'
import { keptState } from './kept-state'

afterEach(() => vi.unstubAllGlobals())

test('what is begun is shared through the storage, except on cards', () => {
  const stored = new Map<string, string>()
  let isFull = false
  vi.stubGlobal('window', {
    localStorage: {
      getItem: (name: string) => stored.get(name) ?? null,
      removeItem: (name: string) => stored.delete(name),
      setItem: (name: string, text: string) => {
        if (isFull) throw new Error('full')
        stored.set(name, text)
      },
    },
  })
  const name = 'pelmoria.kept.0:m1:note'
  const note = keptState('0:m1:note', { text: '' })
  note.set({ text: '장부터' })
  expect(stored.get(name)).toBe('{"text":"장부터"}')

  stored.set(name, '{"text":"다른 창에서"}')
  const read = note.get()
  expect(note.get()).toBe(read) // or React would draw without end
  note.set(({ text }) => ({ text: `${text}!` }))
  expect(note.get()).toEqual({ text: '다른 창에서!' })
  stored.delete(name) // another window has sent it
  expect(note.get()).toEqual({ text: '' })

  note.set({ text: '하나' })
  isFull = true
  note.set({ text: '하나 둘' })
  expect([note.get(), stored.get(name)]).toEqual([{ text: '하나 둘' }, '{"text":"하나"}'])
  note.set({ text: '' })

  isFull = false
  const secret = keptState(cardPlaceOf('a1'), '')
  secret.set('hunter2')
  expect([secret.get(), stored.size]).toEqual(['hunter2', 0])
})
