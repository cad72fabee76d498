// A program that saves a business card with a scan. It is killed just before or after the row is written.
import path from 'node:path'
import { CardStore } from '../src/business-cards/card-store'
import { openDb, systemClock } from '../src/core'

const [folder = '', moment, save = ''] = process.argv.slice(2)
const db = openDb(path.join(folder, 'engine.db'))
const statement = Object.getPrototypeOf(db.prepare('SELECT 1'))
const { run } = statement
statement.run = function (...values: unknown[]) {
  if (moment === 'after') run.apply(this, values)
  process.kill(process.pid, 'SIGKILL')
}
new CardStore({ db, folder, clock: systemClock, emit() {} }).save(JSON.parse(save))
