import type { EngineClient } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { SentPictures } from './sent-pictures'

test('the pictures shown last are read once, and a failed one again', async () => {
  const reads: string[] = []
  const client = {
    call: async (_: string, { id }: { id: string }) => {
      reads.push(id)
      if (reads.length === 1) throw new Error('gone')
      return { mediaType: 'image/png', data: id }
    },
  } as unknown as EngineClient
  const pictures = new SentPictures()
  const show = (id: number) => pictures.read(client, String(id))

  await expect(show(0)).rejects.toThrow('gone')
  expect(await Promise.all([show(0), show(0)])).toEqual(Array(2).fill('data:image/png;base64,0'))
  for (let id = 1; id < 24; id++) await show(id)
  await show(0)
  await show(24) // pushes out the first that was not shown again
  expect(reads).toHaveLength(26)
  await show(0)
  await show(1)
  expect(reads.slice(26)).toEqual(['1'])
})

test('pictures that show together are read one by one, from the newest on', async () => {
  const asked: string[] = []
  let answer = (_: object) => {}
  const client = {
    call: (_: string, { id }: { id: string }) => {
      asked.push(id)
      return new Promise((resolve) => (answer = resolve))
    },
  } as unknown as EngineClient
  const pictures = new SentPictures()
  const shown = ['old', 'new'].map((id) => pictures.read(client, id))
  await null
  expect(asked).toEqual(['new'])
  answer({ mediaType: 'image/png', data: '' })
  await shown[1]
  await expect.poll(() => asked).toEqual(['new', 'old'])
})
