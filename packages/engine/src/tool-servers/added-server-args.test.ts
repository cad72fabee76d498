import { expect, test } from 'vitest'
import { addArgs, checkScope, removeArgs } from './added-server-args'

const server = { transport: 'http', name: 'notes', url: 'https://example.com/mcp' }

test('what the Claude program is told ends its options before the words of the person', () => {
  expect(addArgs('local', server).join(' ')).toBe(
    'mcp add --transport http --scope local -- notes https://example.com/mcp',
  )
  expect(removeArgs('user', 'Google').join(' ')).toBe('mcp remove --scope user -- Google')
  expect(() => removeArgs('user', '--help')).toThrow('이름은 영문')
  expect(() => checkScope('global')).toThrow('범위는')
})

test.each(['googledrive', 'claude-bot', 'a'.repeat(64), '0_-'])('"%s" is a good name', (name) => {
  expect(addArgs('user', { ...server, name })).toContain(name)
})

test.each([
  ['이름은 영문', ['', '-a', '한글', 'a b', 'claude.ai', 'a'.repeat(65), 'a\n']],
  [
    '앱이 쓰는 이름이에요 · ',
    ['pelmoria', 'Pelmoria-x', 'pelmoria_x', 'GOOGLE', 'Claude-AI-mail', 'claudeai'],
  ],
])('%s…', (why, names) => {
  for (const name of names) expect(() => addArgs('user', { ...server, name }), name).toThrow(why)
})

test.each(['http://localhost:3000/mcp', 'http://[::1]/', 'http://127.0.0.1'])(
  '%s is a good address',
  (url) => {
    expect(addArgs('user', { ...server, url })).toContain(url)
  },
)

test.each([
  'http://192.168.0.2/mcp',
  'http://localhost.example.com',
  'https://me@example.com',
  'https://me:secret@example.com',
  'https://example.com/a b',
  ' https://example.com',
  'file:///etc/passwd',
  'example.com',
  `https://example.com/${'a'.repeat(2048)}`,
  undefined,
])('%s is refused as an address', (url) => {
  expect(() => addArgs('user', { ...server, url })).toThrow('https:// 주소만')
})
