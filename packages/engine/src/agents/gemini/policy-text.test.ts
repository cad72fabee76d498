/*
 * Checks `policyAllowsUnasked` on short TOML texts, where true means that a call might run without
 * a question. The false rows need a policy that is read completely and only asks, denies or names
 * harmless tools. The true rows include real permissions as well as texts that cannot be read
 * reliably.
 */
import { expect, test } from 'vitest'
import { policyAllowsUnasked } from './policy-text'

// `x = ]1[` has as many closing as opening brackets, so only the check for a count below zero
// rejects it. The escaped decision becomes "unknown", which neither asks nor denies, and
// `write_file` is not on the default list.
test.each([
  ['a harmless tool', '[[rule]]\ndecision = "allow"\ntoolName = "read_file"', false],
  [
    'harmless tools over lines',
    "[[ rule ]] # mine\ndecision = 'allow'\ntoolName = [\n 'glob', # x ]\n 'read_file',\n]\n",
    false,
  ],
  [
    'a question for everything',
    '[[rule]]\ndecision = "ask_user"\r\n[[rule]]\r\ndecision = "deny"\r\nmcpName = "x"',
    false,
  ],
  ['nothing', '# [[rule]]\npriority = 5\n', false],
  ['a tool that acts', '[[rule]]\ndecision = "allow"\ntoolName = ["glob", "write_file"]', true],
  ['every tool', '[[rule]]\ndecision = "allow"', true],
  ['no decision', '[[rule]]\ntoolName = "write_file"', true],
  [
    'more than its tool',
    '[[rule]]\ndecision = "allow"\ntoolName = "read_file"\n"commandPrefix" = "rm"',
    true,
  ],
  ['an escaped decision', '[[rule]]\ndecision = "ask\\u005fuser"\ntoolName = "write_file"', true],
  ['a rule behind another table', '[[rule]]\ndecision = "deny"\n[x]\ndecision = "Allow"', true],
  ['rules in one line', 'rule = [{ decision = "allow" }]', true],
  ['a text over lines', '[[rule]]\ndecision = "deny"\nx = """\n"""', true],
  ['an open text', '[[rule]]\ndecision = "deny"\nx = "a', true],
  ['an open list', '[[rule]]\ndecision = "deny"\nx = [1', true],
  ['a list closed too often', '[[rule]]\ndecision = "deny"\nx = ]1[', true],
  ['what is no key', '[[rule]]\ndecision = "deny"\na b = 1', true],
])('a policy with %s', (_, toml, allows) => {
  expect(policyAllowsUnasked(toml)).toBe(allows)
})
