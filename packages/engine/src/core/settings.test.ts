/*
 * Checks on a temporary database that a second write to a key replaces the first, that a deleted
 * key reads as undefined, and that getJson gives a value only for text that parses.
 */
import { expect, test } from 'vitest'
import { tempDb } from '../../testing/temp-db'
import { Settings } from './settings'

test('a setting is replaced, read and put back to its default', () => {
  const settings = new Settings(tempDb())
  settings.set('mods.allOff', '0')
  settings.set('mods.allOff', '1')
  expect(settings.get('mods.allOff')).toBe('1')
  settings.delete('mods.allOff')
  expect(settings.get('mods.allOff')).toBeUndefined()
})

test('a stored value that does not parse counts as absent', () => {
  const settings = new Settings(tempDb())
  settings.set('approval.rules', '{')
  expect(settings.getJson('approval.rules')).toBeUndefined()
  // The broken text does not block the key; a later valid write can be read.
  settings.set('approval.rules', '["git status"]')
  expect(settings.getJson('approval.rules')).toEqual(['git status'])
})
