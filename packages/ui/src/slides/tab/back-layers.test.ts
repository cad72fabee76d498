import { expect, test } from 'vitest'
import { BackLayers } from './back-layers'

const withLayers = (count: number) => {
  const entries: unknown[] = [{ screen: 'chat' }]
  const closedTo: number[] = []
  const history = {
    get state() {
      return entries.at(-1)
    },
    pushState: (state: unknown) => void entries.push(state),
    go: (by = 0) => {
      entries.length += by
      const left = layers.handlePopState(entries.at(-1))
      if (left !== undefined) closedTo.push(left)
    },
  }
  const layers = new BackLayers(history)
  layers.setCount(count)
  return { layers, history, entries, closedTo }
}

test('each back gesture closes one layer, and entries keep the state under them', () => {
  const { history, closedTo } = withLayers(3)
  expect(history.state).toEqual({ screen: 'chat', pmxSlides: 3 })
  for (let times = 0; times < 3; times++) history.go(-1)
  expect(closedTo).toEqual([2, 1, 0])
})

test('a layer that is closed by its own button takes its entry back and closes nothing else', () => {
  const { layers, history, entries, closedTo } = withLayers(3)
  layers.setCount(2)
  expect([entries.length, closedTo]).toEqual([3, []])
  history.go(-1)
  layers.setCount(1)
  expect([entries.length, closedTo]).toEqual([2, [1]])
  layers.setCount(0)
  expect(entries).toEqual([{ screen: 'chat' }])
})
