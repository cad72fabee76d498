import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { ChatMarkdown } from './chat-markdown'
import { commandsOf, type RunCode, RunCodeContext } from './run-button'

const hasButton = (lang: string, code: string, run: RunCode | null = () => {}) =>
  renderToStaticMarkup(
    <RunCodeContext value={run}>
      <ChatMarkdown text={`\`\`\`${lang}\n${code}\n\`\`\``} />
    </RunCodeContext>,
  ).includes('터미널에서 실행')

test.each([
  ['PowerShell', '# 목록', true],
  ['python', 'ls', false],
  ['constructor', 'ls', false],
  ['', '  $ npm test\n\n./run.sh --all', true],
  ['', 'ls\n'.repeat(6), false],
  ['', 'echo 안녕', false],
  ['', 'All done.', false],
  ['', 'f(x)', false],
  ['', ' ', false],
])('a block of %j with %j can be run: %s', (lang, code, runs) => {
  expect(hasButton(lang, code)).toBe(runs)
})

test('nothing can be run away from the PC', () => {
  expect(hasButton('sh', 'ls', null)).toBe(false)
})

test.each([
  ['cd app\nnpm test', 'cd app\nnpm test'],
  ['$ ls\na.txt\n$ cat \\\n  a.txt\n안녕', 'ls\ncat \\\n  a.txt'],
  ["$ cat > a <<'EOF'\n$ 5\n\nEOF\n$ cat a\n$ 5", "cat > a <<'EOF'\n$ 5\n\nEOF\ncat a\n5"],
  ['$ cat > a <<EOF\n> 안녕\n> EOF\n$ echo $((1<<2))\n4', 'cat > a <<EOF\n안녕\nEOF\necho $((1<<2))'],
  ['cat > a <<EOF\n$ ls\nEOF', 'cat > a <<EOF\n$ ls\nEOF'],
])('of %j, %j is typed', (code, typed) => {
  expect(commandsOf(code)).toBe(typed)
})
