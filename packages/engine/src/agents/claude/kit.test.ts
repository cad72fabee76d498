/*
 * Writes a person's settings.json to a temporary folder, passes that folder to withOwnRetention as
 * CLAUDE_CONFIG_DIR, and checks which retention period joins the given settings.
 */
import { writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../../testing/temp-db'
import { type KitOptions, withOwnRetention } from './kit'

// Setting sources that are left out count as reading the project's settings. With [] or only
// "user" the options come back unchanged.
test.each<[own: string, settingSources: KitOptions['settingSources'], days: number | undefined]>([
  ['{"cleanupPeriodDays": 365}', undefined, 365],
  ['{}', undefined, 30],
  ['{"cleanupPeriodDays": 0}', ['user', 'project'], 30],
  // The person may have meant any number of days.
  ['{"cleanupPeriodDays": 365,', undefined, 36_500],
  // The program itself deletes nothing then.
  ['{"cleanupPeriodDays": 365,', [], undefined],
  ['{"cleanupPeriodDays": 365}', ['user'], undefined],
])('with %s, a program that reads %j is told to keep records for %s days', (own, settingSources, days) => {
  const folder = tempFolder()
  writeFileSync(path.join(folder, 'settings.json'), own)
  const settings = { disableAllHooks: true }
  const options = withOwnRetention({ env: { CLAUDE_CONFIG_DIR: folder }, settings, settingSources })
  // toEqual treats a missing key like undefined, so the last two rows expect no period at all.
  expect(options.settings).toEqual({ ...settings, cleanupPeriodDays: days })
})
