/*
 * Tables of command lines pin down both answers of `isKnownHarmless`, for a POSIX shell and for
 * PowerShell. The platform is passed explicitly, so the results do not depend on the system that
 * runs the tests.
 */
import { expect, test } from 'vitest'
import { isKnownHarmless } from './harmless-commands'

// Checked with the real program: commands that it runs without asking, and commands for which it asks.

test.each([
  'ls -la',
  'grep "a|b; c" note.txt',
  "echo 'a > $b' d'e'f",
  'cat my\\ file',
  'find . -name "*.txt"',
  'sed -n 1,5p a.txt',
  'base64 a.txt',
  'uniq -c -f 1 a.txt',
  'git status',
  'git -C sub log --oneline',
  'git branch --show-current',
])('%s runs unasked', (command) => {
  expect(isKnownHarmless(command, 'linux')).toBe(true)
})

// Quotes are removed before options are checked, so `"-exec"` counts as `-exec`. In `uniq a b` the
// word `a` is neither last nor an option, which leaves `b` as a file to write.
test.each([
  '',
  'touch x',
  'LS',
  '/bin/ls',
  'FOO=1 ls',
  'ls && touch x',
  'ls\ntouch x',
  'ls; touch x',
  'cat a | tac',
  'cat a > b',
  'ls *.txt',
  'cat $FILE',
  'cat "$(touch x)"',
  'cat `touch x`',
  'echo "a',
  'find . -delete',
  'find . "-exec" touch x +',
  'base64 -o b a',
  'sed -i 1p a',
  'sed -n 1p -i a',
  'uniq a b',
  'uniq - b',
  'git push',
  'git -c core.pager=x log',
  'git diff --output=x',
  'git branch new',
])('%j needs a request', (command) => {
  expect(isKnownHarmless(command, 'linux')).toBe(false)
})

// Taken from the program's own rules for PowerShell.

test.each([
  'Get-ChildItem sub',
  'where.exe node',
  'dir -Recurse src\\*.ts',
  'Get-Content "C:\\내 문서\\a b.txt" -TotalCount 5',
  'type $env:TEMP\\a.txt | findstr /i "a;b"',
  'cd sub && git status; dir\r\ndir',
])('on Windows %j runs unasked', (command) => {
  expect(isKnownHarmless(command, 'win32')).toBe(true)
})

// Each part of a chain must be harmless by itself: `dir; del a` fails because of `del`.
test.each([
  '',
  'ls',
  'del a',
  'dir; del a',
  'dir | Remove-Item',
  'type a > b',
  'dir (del a)',
  'echo "$(del a)"',
  "& 'C:\\a.exe'",
  'echo "a',
  'git push',
])('on Windows %j needs a request', (command) => {
  expect(isKnownHarmless(command, 'win32')).toBe(false)
})
