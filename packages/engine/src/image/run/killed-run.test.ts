import { startImageProviders } from '@pelmoria/stand-ins/image-providers'
import { expect, onTestFinished, test } from 'vitest'
import { tempFolder } from '../../../testing/temp-db'
import { testProgram } from '../../../testing/test-program'
import { runProcess } from '../../process'

test('a clip is submitted and booked once, whenever the application is killed', async () => {
  const program = await testProgram('killed-video-run.ts')
  const providers = await startImageProviders()
  onTestFinished(() => providers.close())
  providers.switches.clip = Buffer.from('AAAAGGZ0eXBtcDQyAAAAAG1wNDJtcDQx', 'base64')
  const steps = ['job saved', 'clip made', 'price booked', 'clip stored']
  const ends = steps.map(async (step) => {
    const args = [program, tempFolder(), providers.url]
    expect(await runProcess(process.execPath, [...args, step])).toEqual({
      code: null,
      stdout: '',
      stderr: '',
    })
    return JSON.parse((await runProcess(process.execPath, args)).stdout)
  })
  const done = { state: 'done', bookedUsd: 0.405 }
  expect(await Promise.all(ends)).toEqual([done, done, done, { ...done, state: 'cached' }])
  expect(providers.requests.filter(({ method }) => method === 'POST')).toHaveLength(steps.length)
}, 60_000)
