/*
 * Checks that `demoScript` finds a scene by its number, even when a note stands before the number
 * or an added remark follows it.
 */
import { expect, test } from 'vitest'
import type { ModelInput } from '../model'
import type { DemoFolders, Scene } from './demo-part'
import { demoScript } from './demo-script'

const SCENES = [
  { sentence: '하나', steps: ['첫째'] },
  { sentence: '둘', steps: ['둘째'] },
] as Scene[]

test.for([
  '2',
  '알림\n2',
  '2\n\n[선택한 요소] 슬라이드 편집기\n덱 spring · 01.html',
  'The user sent a new message while you were working:\n2\n\nThis is how messages reach you.',
])('a scene is found by its number in %j', (text) => {
  // Without results, the scene's first step answers.
  const input: Partial<ModelInput> = { text, results: [] }
  expect(demoScript(SCENES, {} as DemoFolders)(input as ModelInput)).toBe('둘째')
})
