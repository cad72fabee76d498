/*
 * Imitates the vault that approvals consult, with logins given by the test and permanent grants
 * kept in one array. A grant is found by its login's name and the JSON text of its use, so runUse,
 * addGrant and the lookups must describe a use in the same way. The returned object also exposes
 * that array, where a test can see grants come and go.
 */
import type { VaultAccess } from '../src/approvals'

interface Login {
  password: string
  origins: string[]
}

interface RunInput {
  argv: string[]
  env: string[]
}

/** A secret vault with a few logins, all of it in memory. Only runs of "node" can be allowed for good. */
export const memoryVault = (logins: Record<string, Login>) => {
  const grants: { id: string; name: string; use: string }[] = []
  // Compares JSON text, so the order of keys and of array items counts: the same env entries in
  // another order do not match.
  const grantOf = (name: string, use: object) =>
    grants.find((grant) => grant.name === name && grant.use === JSON.stringify(use)) ?? null

  const store: VaultAccess = {
    leak: (text) => {
      const found = Object.entries(logins).find(([, { password }]) => text.includes(password))
      return found ? { name: found[0], field: 'password' } : null
    },
    runCard: () => ({ summary: '실행할까요?' }),
    fillCard: (input, origin) => {
      const { secret } = input as { secret: string }
      return origin && logins[secret]?.origins.includes(origin)
        ? { summary: '채울까요?' }
        : { refuse: '맞는 사이트가 아니에요' }
    },
    newPasswordCard: (input, origin) => ({
      summary: '만들까요?',
      origin: origin ?? '',
      username: (input as { username: string }).username,
      name: 'new',
    }),
    requestCard: () => ({ summary: '넣어 줄래요?' }),
    runUse: (input) => {
      const { argv, env } = input as RunInput
      if (argv[0] !== 'node') return { why: '매번 물어요' }
      // Cuts each entry at its last dot to get the login's name: "shop.password" gives "shop". An
      // entry without a dot stays whole.
      return { use: { kind: 'run', argv, env }, names: env.map((entry) => entry.replace(/\.[^.]*$/, '')) }
    },
    runGrants: (names, use) => {
      const found = names.flatMap((name) => grantOf(name, use) ?? [])
      // All names need a grant for this use: with two names and one grant the result is null. No
      // names at all give an empty list, not null.
      return found.length === names.length ? found.map(({ id, name }) => ({ id, name })) : null
    },
    fillGrant: (name, origin, field) => grantOf(name, { kind: 'fill', origin, fields: [field] }),
    addGrant: (name, use) => {
      if (!logins[name]) return null
      const grant = { id: `grant-${grants.length}`, name, use: JSON.stringify(use) }
      grants.push(grant)
      return grant
    },
    revokeGrant: (secretId, grantId) => {
      // The secret's id is its name, as in list. Both ids must match, or nothing is removed and
      // the result is false.
      const found = grants.findIndex(({ id, name }) => id === grantId && name === secretId)
      return found >= 0 && grants.splice(found, 1).length > 0
    },
    list: () => ({ secrets: Object.keys(logins).map((name) => ({ id: name, name })) }),
  }
  return { ...store, grants }
}
