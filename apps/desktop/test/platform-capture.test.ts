/*
 * Opens a page in a real headless browser, captures a clip of it twice with different size limits,
 * and compares the pixel sizes of the pictures.
 */
import { testWith } from '@pelmoria/engine/testing/test-with'
import { expect, onTestFinished } from 'vitest'
import { realPlatform } from './support/real-platform'

const test = testWith('/bin/sh')

/**
 * A PNG stores its width at byte 16 and its height at byte 20, both big-endian.
 */
const sizeOf = (png: Buffer | null) => [png?.readUInt32BE(16), png?.readUInt32BE(20)]

test("a part of a window's page is pictured, and scaled down to the longest side", async () => {
  const real = await realPlatform({ 'index.html': '<!doctype html>' }, {})
  onTestFinished(() => real.remove())
  await real.platform.start({ headless: true })
  const { window } = await real.open({})
  const clip = { x: 10, y: 10, width: 400, height: 100 }
  expect(sizeOf(await window.capture({ clip, longestSide: 2000 }))).toEqual([400, 100])
  // The longer side shrinks from 400 to 200, so the height halves from 100 to 50.
  expect(sizeOf(await window.capture({ clip, longestSide: 200 }))).toEqual([200, 50])
})
