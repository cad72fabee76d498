import { randomBytes } from 'node:crypto'
import { expect, test } from 'vitest'
import { Base64Text, bytesOf, readJson, writeJson } from './media-json'

const media = randomBytes(2_000_001)

test('bytes are written as base64 in their place', async () => {
  const body = {
    prompt: '"빵" \\',
    list: [new Base64Text(media, 'data:x,'), new Base64Text(Buffer.from('a'))],
    n: 1,
  }
  expect(JSON.parse((await writeJson(body)).toString())).toEqual({
    prompt: '"빵" \\',
    list: [`data:x,${media.toString('base64')}`, 'YQ=='],
    n: 1,
  })
})

test('long texts are read as bytes, all others as they are', async () => {
  const answer = {
    'a"\\': 'b\\"',
    data: [media.toString('base64'), 'YQ=='],
    text: `${'한'.repeat(30_000)}\n`,
    n: null,
  }
  const { data, ...rest } = (await readJson(Response.json(answer))) as typeof answer
  expect(data.map((item) => Buffer.from(bytesOf(item) ?? []).toString('base64'))).toEqual(answer.data)
  expect(data[0]).toBeInstanceOf(Uint8Array)
  expect(rest).toEqual({ 'a"\\': answer['a"\\'], text: answer.text, n: null })
})

test.each(['', '{"a": "', '{"a": "b\\"}', '<html>'])('%o is no JSON', async (body) => {
  await expect(readJson(new Response(body))).rejects.toThrow(SyntaxError)
})
