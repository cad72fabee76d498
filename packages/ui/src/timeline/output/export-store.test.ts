import type { EngineClient, ExportView } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import type { TimelineDesk } from '../desk/timeline-desk'
import { ExportStore } from './export-store'

const openExports = () => {
  const asked: ((answer: { id: string }) => void)[] = []
  const call = () => new Promise((resolve) => asked.push(resolve))
  let save = () => {}
  const saved = new Promise<void>((resolve) => (save = resolve))
  const desk = { saved: () => saved, fail: () => {} } as unknown as TimelineDesk
  const client = { call } as unknown as EngineClient
  const store = new ExportStore(client, 's', 'film.json')
  const close = store.open()
  const hear = (id: string, state: ExportView['state'], progress = 0, name = 'film') =>
    store.handleEvent({ type: 'timeline.export', sessionKey: 's', export: { id, name, state, progress } })
  return { store, start: () => store.start(desk), close, save, asked, hear, shown: () => store.state.shown }
}

test('an export that goes on or ends while its editor is closed is told by the next opening', () => {
  const { store, close, hear, shown } = openExports()
  hear('old', 'running', 0.1)
  close()
  hear('new', 'running', 0.5)
  hear('old', 'cancelled')
  // If the page did not show this export, the person would start another one, which would stop it.
  const closeAtOnce = store.open()
  expect(shown()).toMatchObject({ id: 'new', progress: 0.5 })
  closeAtOnce()
  hear('new', 'done', 1)
  const closeAgain = store.open()
  expect(shown()).toMatchObject({ id: 'new', state: 'done' })
  closeAgain()
  expect(shown()).toBeUndefined()
})

test('the newest export has the line, whoever has started it', async () => {
  const { start, save, asked, hear, shown } = openExports()
  void start()
  expect(shown()).toMatchObject({ id: '', state: 'running' })
  hear('old', 'cancelled')
  await new Promise((resolve) => setTimeout(resolve))
  expect(asked).toEqual([]) // the last edit is not in the file yet
  save()
  await expect.poll(() => asked.length).toBe(1)
  asked[0]?.({ id: 'mine' })
  await expect.poll(() => shown()?.id).toBe('mine')
  hear('mine', 'running', 0.5)
  hear('other', 'running', 0.9, 'another film')
  expect(shown()).toMatchObject({ id: 'mine', progress: 0.5 })
  hear('agent', 'running', 0.1)
  hear('mine', 'cancelled')
  expect(shown()).toMatchObject({ id: 'agent', state: 'running' })
})

test('an export that ends before its id is known is not shown as running for ever', async () => {
  const { start, save, asked, hear, shown } = openExports()
  save()
  void start()
  await expect.poll(() => asked.length).toBe(1)
  hear('mine', 'failed')
  expect(shown()?.state).toBe('running')
  asked[0]?.({ id: 'mine' })
  await expect.poll(() => shown()?.state).toBe('failed')
})
