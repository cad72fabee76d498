/*
 * Checks how targetOf resolves a project reference from an agent: to the asker's own project, to
 * another project that was tagged, or to a refusal text.
 */
import { expect, test } from 'vitest'
import { targetOf } from './target-project'
import { COORDINATOR_COPY as COPY } from './texts'

/**
 * Two projects share a name on purpose, so a name can match both while a folder path matches one.
 */
const PROJECTS = [
  { id: 'own', name: 'Shop', dir: '/p/shop' },
  { id: 'a', name: '가게', dir: '/p/a' },
  { id: 'b', name: '가게', dir: '/p/b' },
]

// The decomposed name matches both a and b, and the single tag on b decides. The number 7 is
// refused before the projects are searched, so its refusal lists none.
test.each([
  ['', [], { id: 'own' }],
  [' shop ', [], { id: 'own' }],
  ['/p/shop//', [], { id: 'own' }],
  ['가게'.normalize('NFD'), ['b'], { id: 'b', name: '가게' }],
  ['/p/a', ['a', 'b'], { id: 'a', name: '가게' }],
  ['가게', ['a', 'b'], { refusal: COPY.sameName('가게') }],
  ['/p/a', ['b'], { refusal: COPY.notNamed('가게') }],
  ['none', [], { refusal: '그런 프로젝트가 없어요: none — 프로젝트: Shop, 가게, 가게' }],
  [7, [], { refusal: '그런 프로젝트가 없어요: 7 — 프로젝트: (없음)' }],
])('the project %j with the tags %j', (ref, ownerTagged, target) => {
  expect(targetOf({ projectId: 'own', origin: false, ownerTagged }, ref, PROJECTS)).toEqual(target)
})

test('tags count only while the turn is the person’s own', () => {
  const target = targetOf({ projectId: 'own', origin: 'own', ownerTagged: ['a'] }, '/p/a', PROJECTS)
  expect(target).toEqual({ refusal: COPY.notNamed('가게') })
})
