import { existsSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { harnessDeps } from '../src/main/harness-deps'
import { RecordingPlatform } from './support/recording-platform'

test.for([true, false])('a build finds the plug-in and its marketplace; packaged: %s', (packaged) => {
  const build = String(process.env.PELMORIA_BUILD)
  const { harnessDir = '', harnessKeepCurrent } = harnessDeps({
    packaged,
    paths: new RecordingPlatform(build).paths,
  })
  const manifests = ['.claude-plugin/plugin.json', '../../.claude-plugin/marketplace.json']
  expect(manifests.filter((file) => !existsSync(path.join(harnessDir, file)))).toEqual([])
  expect([harnessDir.startsWith(build), harnessKeepCurrent]).toEqual([packaged, packaged])
})
