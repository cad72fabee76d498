/*
 * Checks that a name given by an agent finds the intended room and no imitation of it.
 */
import type { Room } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { roomsNamed } from './rooms-named'

/**
 * The third and fourth rooms copy the look of a repository and of a one-to-one room, so no query
 * may return them.
 */
const ROOMS: Room[] = [
  { id: 'project', name: 'site', repo: 'Shop/Site', members: 3 },
  { id: 'direct', name: '', dm: { userId: 'u', name: '준' }, members: 2 },
  { id: 'like a repository', name: 'shop/site', members: 2 },
  { id: 'like a direct one', name: '준 (1:1)', members: 9 },
  { id: 'named on a Mac', name: '보고'.normalize('NFD'), members: 2 },
]

test.each([
  [' shop/SITE ', ['project']],
  ['shop/site', ['project']],
  ['site', ['project']],
  ['준 (1:1)', ['direct']],
  ['준', []],
  ['보고', ['named on a Mac']],
  [' ', []],
])('"%s" means %j', (query, ids) => {
  expect(roomsNamed(ROOMS, query).map(({ id }) => id)).toEqual(ids)
})
