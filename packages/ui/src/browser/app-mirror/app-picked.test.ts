import { expect, test } from 'vitest'
import { appPicked } from './app-picked'

test('a picked element tells its place within the window', () => {
  const bounds = { x: 110.4, y: -19.5, width: 57.6, height: 20 }
  const element = { role: 'button', name: '저장', path: 'window > button', bounds }
  const answer = { window: { x: 100, y: -50, width: 400, height: 200 }, elements: [element] }
  expect(appPicked({ id: 'w-1', source: '', app: '메모', title: '장보기' }, answer, element, null)).toEqual({
    url: 'app:메모',
    title: '장보기',
    tag: 'button',
    selector: 'window > button @ x=10 y=31 w=58 h=20',
    text: '저장',
    html: '',
    image: null,
  })
})
