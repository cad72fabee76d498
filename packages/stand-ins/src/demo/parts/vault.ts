import path from 'node:path'
import { writeFiles } from '../../idle-repository'
import { keychainIn } from '../../keychain'
import type { DemoPart, Scene, Step } from '../demo-part'

const ITEM = 'bakery-orders'
const FIELD = 'ORDERS_API_KEY'

/** Prints its key, as careless scripts do. */
const SCRIPT = `console.log('접속 키: ' + process.env.${FIELD})
console.log('오늘 주문: 소금빵 12개, 식빵 3개')
`

const request: Step = {
  tool: 'mcp__pelmoria-vault__secret_request',
  input: {
    name: ITEM,
    kind: 'token',
    fields: [FIELD],
    note: '주문을 가져올 때 써요. 데모에서는 아무 글자나 8자 이상 넣으세요',
  },
}

const run: Step = ({ project }) => ({
  tool: 'mcp__pelmoria-vault__secret_run',
  input: { argv: ['node', 'orders.mjs'], env: [`${ITEM}.${FIELD}`], cwd: project },
})

const report: Step = ({ results }) => {
  const { stdout } = JSON.parse(results.at(-1)?.split('\n').at(-1) ?? '')
  return `스크립트의 출력이 저에게는 이렇게 왔어요.\n\n\`\`\`\n${stdout}\`\`\`\n\n키는 보관함에 남아요. 다음부터는 실행만 허락하면 돼요.`
}

/** The first tool result is the vault's list. If the key is already stored, the agent does not ask for it. */
const chooseStep =
  (missing: Step, stored: Step): Step =>
  (context) => {
    const next = context.results[0]?.includes(`"${ITEM}"`) ? stored : missing
    return typeof next === 'function' ? next(context) : next
  }

const orders: Scene = {
  sentence: '오늘 주문을 가져와 줘',
  shows: 'a secret that the agent uses and never sees',
  steps: [
    { tool: 'mcp__pelmoria-vault__secret_list', input: {} },
    chooseStep(request, run),
    chooseStep(run, report),
    report,
  ],
  secret: { field: FIELD, value: 'any-key-will-do' },
  expected: `접속 키: [비밀:${ITEM}.${FIELD}]`,
}

/** A script that needs a key. A stand-in replaces the keychain, so the person's own is never used. */
export const vault: DemoPart = {
  start: ({ home }) => keychainIn(path.join(home, '.keychain')),
  async seed(_, { project }) {
    writeFiles(project, { 'orders.mjs': SCRIPT })
  },
  scenes: [orders],
}
