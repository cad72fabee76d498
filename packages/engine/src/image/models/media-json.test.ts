import { randomBytes } from 'node:crypto'
import { expect, test } from 'vitest'
import { Base64Text, bytesOf, encodeJson, readJson } from './media-json'

const media = randomBytes(2_000_001)

test('bytes are written as base64 in their place', async () => {
  const body = {
    prompt: '"빵" \\',
    list: [new Base64Text(media, 'data:x,'), new Base64Text(Buffer.from('a'))],
    n: 1,
  }
  expect(JSON.parse(Buffer.concat(await encodeJson(body)).toString())).toEqual({
    prompt: '"빵" \\',
    list: [`data:x,${media.toString('base64')}`, 'YQ=='],
    n: 1,
  })
})

/** A response body in chunks of this size. */
const inPieces = (value: unknown, size: number): Buffer[] => {
  const body = Buffer.from(JSON.stringify(value))
  return Array.from({ length: Math.ceil(body.length / size) }, (_, n) =>
    body.subarray(n * size, (n + 1) * size),
  )
}

test.each([1001, 65_536, 10_000_000])('long texts are read as bytes, in pieces of %i', async (size) => {
  const answer = { data: [media.toString('base64'), 'YQ=='], text: `${'한'.repeat(30_000)}\n` }
  const { data, text } = (await readJson(inPieces(answer, size))) as typeof answer
  expect(data.map((item) => Buffer.from(bytesOf(item) ?? []).toString('base64'))).toEqual(answer.data)
  expect(data[0]).toBeInstanceOf(Uint8Array)
  expect(text).toBe(answer.text)
})

test.each([1, 2, 3])('quotes and backslashes in texts do no harm, in pieces of %i', async (size) => {
  const answer = { '"a\\': ['\\"', '\\\\', '"', ''], 'b\\\\"': null, c: { 한: 'x"' } }
  expect(await readJson(inPieces(answer, size))).toEqual(answer)
})

test.each(['', '{"a": "', '{"a": "b\\"}', '<html>'])('%o is no JSON', async (body) => {
  await expect(readJson([Buffer.from(body)])).rejects.toThrow(SyntaxError)
})
