import { expect, test } from 'vitest'
import { readPanelDrop } from './panel-drag'

test.each([
  ['{"kind":"zun","key":"x"}', { kind: 'zun' }],
  [
    '{"kind":"session","key":"k","projectId":"p","title":7}',
    { kind: 'session', key: 'k', projectId: 'p', title: '7', project: '' },
  ],
  ['{"kind":"session","key":"k"}', undefined],
  ['{"kind":"session","key":1,"projectId":"p"}', undefined],
  ['{"kind":"room","key":"k","projectId":"p"}', undefined],
  ['null', undefined],
  ['{', undefined],
  ['', undefined],
])('the drop %s', (data, panel) => {
  expect(readPanelDrop({ getData: () => data })).toEqual(panel)
})
