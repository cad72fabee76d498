/*
 * Checks that EventHub delivers past a listener that throws, and that removal or closing ends
 * delivery.
 */
import type { EngineEvent } from '@pelmoria/contract'
import { expect, test, vi } from 'vitest'
import { EventHub } from './event-hub'

const event: EngineEvent = { type: 'project.changed' }

test('a listener that fails keeps the event from nobody', () => {
  const shown = vi.spyOn(console, 'error').mockImplementation(() => {})
  const hub = new EventHub()
  const seen: EngineEvent[] = []
  hub.onEvent(() => {
    throw new Error('window is gone')
  })
  hub.onEvent((one) => seen.push(one))

  hub.emit(event)

  expect(seen).toEqual([event])
  expect(shown).toHaveBeenCalledOnce()
  shown.mockRestore()
})

test('a listener is held once, can leave while an event is under way, and hears nothing after the close', () => {
  const hub = new EventHub()
  const heard: string[] = []
  const late = () => heard.push('late')
  hub.onEvent(() => {
    heard.push('first')
    leave()
  })
  hub.onEvent(late)
  // The Set keeps one entry for `late`, so this single `leave` removes it. The first listener
  // calls it during `emit`, and a Set's loop skips an entry deleted before its turn.
  const leave = hub.onEvent(late)

  hub.emit(event)
  hub.close()
  hub.emit(event)

  expect(heard).toEqual(['first'])
})
