/*
 * Checks how a shell command and the agent program's analysis of it become a tool call, above all
 * which text the approval rules get to see.
 */
import { expect, test } from 'vitest'
import { commandCall } from './command-call'

const script = (command: string) => [{ type: 'unknown', command }]

// A PowerShell script replaces the whole line only if there is exactly one action and it matches
// the script found in the line. Outer spaces don't count in that comparison, but the action's text
// is kept as it came, hence the leading space in " gci a; gci b".
test.each([
  [['ls', '-la', 'my folder'], [], 'Bash', "ls -la 'my folder'"],
  [['echo', "it's", '', '$HOME'], [], 'Bash', "echo 'it'\\''s' '' '$HOME'"],
  ["/bin/bash -lc 'ls'", script('ls'), 'Bash', "/bin/bash -lc 'ls'"],
  [' "C:\\Program Files\\Git\\bash.exe" -c ls', [], 'Bash', ' "C:\\Program Files\\Git\\bash.exe" -c ls'],
  [
    "C:\\PowerShell.exe -NoProfile -Command 'gci a; gci b'",
    script(' gci a; gci b'),
    'PowerShell',
    ' gci a; gci b',
  ],
  ['pwsh -c "gci"', [], 'PowerShell', 'pwsh -c "gci"'],
  ['pwsh -c "gci"', [...script('gci'), ...script('rm x')], 'PowerShell', 'pwsh -c "gci"'],
  ['pwsh -c "gci; rm x"', script('gci'), 'PowerShell', 'pwsh -c "gci; rm x"'],
  [
    'pwsh -EncodedCommand ZQ== -Command gci',
    script('gci'),
    'PowerShell',
    'pwsh -EncodedCommand ZQ== -Command gci',
  ],
])('%j with %j is a call of %s', (command, actions, tool, line) => {
  expect(commandCall(command, actions)).toEqual({ tool, input: { command: line } })
})

test('cmd is always asked, and no command is no call', () => {
  expect(commandCall('cmd.exe /c dir', script('dir'))).toEqual({
    tool: 'PowerShell',
    input: { command: 'cmd.exe /c dir' },
    alwaysAsk: true,
  })
  for (const none of ['', [], [1], undefined, { command: 'ls' }])
    expect(commandCall(none, [])).toBeUndefined()
})
