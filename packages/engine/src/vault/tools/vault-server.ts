import { secretRequestOf } from '@pelmoria/contract'
import { withTarget } from '../../approvals'
import { type OwnServer, toolServer, toolText } from '../../tool-servers'
import { REQUEST_COPY } from '../requests/texts'
import { MAX_ARGS, MAX_ENTRIES, RUN_TIMEOUT_MAX_S } from '../run/run-input'
import type { VaultStore } from '../vault-store'
import { secretListItem } from './secret-list'
import type { RunCaller, SecretRuns } from './secret-runs'
import { VAULT_MCP_COPY } from './texts'

/** The vault gate decides about every call of these tools. */
export const VAULT_SERVER: OwnServer = {
  name: 'pelmoria-vault',
  tools: {
    secret_list: { line: '비밀 보관함 목록 보기', unasked: 'never' },
    secret_request: { line: withTarget('비밀 보관함에 넣을 값 부탁하기'), unasked: 'never' },
    secret_run: { line: '비밀 보관함의 값으로 명령 실행', unasked: 'never' },
  },
}

/**
 * The vault's tools for one conversation. They run only after the gate has allowed the call, and never return a secret.
 */
export const vaultMcpFor = (store: VaultStore, runs: SecretRuns, conversation: RunCaller) =>
  toolServer(VAULT_SERVER.name, VAULT_MCP_COPY.instructions, ({ tool, z }) => {
    const request = {
      name: z.string(),
      kind: z.literal('token'),
      fields: z.array(z.string()).min(1).max(8),
      note: z.string().max(200).optional(),
    }
    const run = {
      argv: z.array(z.string()).min(1).max(MAX_ARGS),
      env: z.array(z.string()).min(1).max(MAX_ENTRIES),
      cwd: z.string().optional(),
      timeoutSec: z.number().int().min(1).max(RUN_TIMEOUT_MAX_S).optional(),
    }
    return [
      tool('secret_list', VAULT_MCP_COPY.list, {}, async () => secretList(store)),
      tool('secret_request', VAULT_MCP_COPY.request, request, async (input) => secretRequest(store, input)),
      tool('secret_run', VAULT_MCP_COPY.run, run, (input, call) =>
        runs.run(conversation, input, (call as { signal: AbortSignal }).signal),
      ),
    ]
  })

const secretList = (store: VaultStore) => {
  const { state, secrets } = store.list()
  if (state !== 'ok') return toolText(VAULT_MCP_COPY.closed(state), true)
  // Reading the value of a large file decrypts the file.
  const texts = (store.secretValues() ?? []).flatMap((secret) => (secret.type === 'text' ? secret.value : []))
  const secretTexts = texts.filter((text) => text !== '')
  const items = secrets.map((item) => secretListItem(item, secretTexts))
  return toolText(JSON.stringify(items, null, 1))
}

/** Only reports the result: the values were stored when the person answered the card. */
const secretRequest = (store: VaultStore, input: unknown) => {
  const request = secretRequestOf(input)
  if (!request) return toolText(REQUEST_COPY.bad, true)
  const item = store.list().secrets.find(({ name }) => name === request.name)
  const stored = item?.fields.map(({ name }) => name) ?? []
  return request.fields.every((field) => stored.includes(field))
    ? toolText(REQUEST_COPY.saved(request.name, stored))
    : toolText(REQUEST_COPY.notSaved(request.name), true)
}
