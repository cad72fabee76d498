import { readdirSync, utimesSync } from 'node:fs'
import path from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { tempFolder } from '../../../testing/temp-db'
import { ProgramNotes } from './program-notes'

test('ends what a killed engine has left, but no later program with the same id', async () => {
  const folder = tempFolder()
  const killed = new ProgramNotes(folder)
  const startProgram = () => {
    const program = killed.start(process.execPath, ['-e', 'setInterval(() => {}, 1000)'], { stdio: 'ignore' })
    onTestFinished(() => void program.kill())
    return program
  }
  const [left, later] = [startProgram(), startProgram()]
  const hourAgo = new Date(Date.now() - 3_600_000)
  utimesSync(path.join(folder, String(later.pid)), hourAgo, hourAgo)

  await new ProgramNotes(folder).endLeft()

  await vi.waitFor(() => expect([left.signalCode, later.signalCode]).toEqual(['SIGTERM', null]), 15_000)
  expect(readdirSync(folder)).toEqual([])
})
