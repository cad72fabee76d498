import { expect, test } from 'vitest'
import { readFrameMessage } from './frame-message'

const source = 'pelmoria-ui'

test.each([
  [{ type: 'ready' }, { type: 'ready' }],
  [
    { type: 'height', height: 20 },
    { type: 'height', height: 60 },
  ],
  [
    { type: 'height', height: 300.6 },
    { type: 'height', height: 301 },
  ],
  [
    { type: 'height', height: 5000 },
    { type: 'height', height: 1600 },
  ],
  [{ type: 'height', height: '300' }, undefined],
  [{ type: 'height', height: Number.NaN }, undefined],
  [
    { type: 'send', text: ` ${'가'.repeat(3000)}` },
    { type: 'send', text: '가'.repeat(2000) },
  ],
  [{ type: 'send', text: ' \n' }, undefined],
  [{ type: 'open' }, undefined],
])('%j is read as %j', (message, read) => {
  expect(readFrameMessage({ source, ...message })).toEqual(read)
})

test.each([null, 'ready', { type: 'ready' }, { source: 'other', type: 'ready' }])(
  '%j is not meant for us',
  (data) => {
    expect(readFrameMessage(data)).toBeUndefined()
  },
)
