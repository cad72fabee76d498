/*
 * Starts real Node processes through two `ProgramNotes` on one folder, the first standing in for a
 * killed engine, and checks which processes and notes survive `endLeftPrograms`.
 */
import { readdirSync, utimesSync } from 'node:fs'
import path from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { tempFolder } from '../../../testing/temp-db'
import { ProgramNotes } from './program-notes'

const startProgram = (notes: ProgramNotes) => {
  const program = notes.start(process.execPath, ['-e', 'setInterval(() => {}, 1000)'], { stdio: 'ignore' })
  onTestFinished(() => void program.kill())
  return program
}

test('ends what a killed engine has left, but no later program with the same id, and none of its own', async () => {
  const folder = tempFolder()
  const killed = new ProgramNotes(folder)
  const [left, later] = [startProgram(killed), startProgram(killed)]
  const hourAgo = new Date(Date.now() - 3_600_000)
  // The note is now 3,600,000 ms older than its process, far beyond the 3000 ms tolerance, so the
  // id counts as reused.
  utimesSync(path.join(folder, String(later.pid)), hourAgo, hourAgo)

  const notes = new ProgramNotes(folder)
  const own = startProgram(notes)
  await notes.endLeftPrograms()

  await vi.waitFor(() => expect(left.signalCode).toBe('SIGTERM'), 15_000)
  expect([later.signalCode, own.signalCode]).toEqual([null, null])
  // The note of `later` is removed too, although its process still runs.
  expect(readdirSync(folder)).toEqual([String(own.pid)])
})
