import { copyFile, mkdir } from 'node:fs/promises'
import path from 'node:path'
import { managedBin, networkHome } from '@pelmoria/engine/basics'
import { changeSettings, NETWORK_PROGRAM, serve } from '../../network'
import type { DemoPart, Scene } from '../demo-part'

/** The stand-in for the network program is a script, which Windows cannot start as a program. */
const canRun = process.platform !== 'win32'

/**
 * Used twice: as the answer that the teammate's computer gives, and as the prompt key that picks
 * the agent's follow-up. Sharing the constant keeps the two equal.
 */
const STOCK = '밀가루는 세 포대 남았어요'

const askTeammate: Scene = {
  sentence: '민지한테 밀가루 재고를 물어봐 줘',
  shows: "a message to a teammate's agent, and its answer",
  steps: [
    {
      tool: 'mcp__pelmoria-network__send_message',
      input: { to: '민지/재고', message: '밀가루가 얼마나 남았나요?' },
    },
    '민지 님의 AI에게 물어봤어요. 답이 오면 알려 드릴게요.',
  ],
  prompts: { [STOCK]: ['민지 님의 AI가 답했어요. 세 포대가 남았으니 이번 주는 넉넉해요.'] },
  expected: '이번 주는 넉넉해요.',
}

/**
 * Each step builds on the results before it: the list of agents gives the id for the order, and
 * the order's report decides the last sentence. The pattern takes the first id in the list, so
 * "id":"a1" sends the order to a1.
 */
const checkBranch: Scene = {
  sentence: '부산 지점 프린터를 확인해 줘',
  shows: 'a read-only order to a remote PC, which 지시함 lists',
  steps: [
    { tool: 'mcp__pelmoria-dispatch__dispatch_agents', input: {} },
    ({ results }) => ({
      tool: 'mcp__pelmoria-dispatch__dispatch_order',
      input: { agent: /"id":"([^"]+)"/.exec(results[0] ?? '')?.[1], action: 'printers.list' },
    }),
    ({ results }) =>
      results[1]?.includes('paper_out')
        ? '부산 지점의 영수증 프린터에 용지가 없어요.'
        : '보고를 받지 못했어요.',
  ],
  expected: '프린터에 용지가 없어요.',
}

/**
 * Links the report of the tagged computer to the agent's follow-up, as the stock answer does
 * above.
 */
const BOXES = '케이크 상자는 마흔 개 남았어요'

const handOverWork: Scene = {
  sentence: '@창고 PC에서 상자를 세어 줘',
  shows: 'work on a tagged computer and its report, in a project; send the sentence, not its number',
  steps: [
    {
      tool: 'mcp__pelmoria-coordinator__computer_start',
      input: { computer: '창고 PC', title: '상자 세기', task: '케이크 상자가 몇 개인지 세어 주세요.' },
    },
    '창고 PC에 맡겼어요.',
  ],
  prompts: { [BOXES]: ['창고 PC의 보고가 왔어요. 상자는 이번 달에 쓸 만큼 있어요.'] },
  expected: '이번 달에 쓸 만큼 있어요.',
}

/** A team with two teammates, and a branch office with a remote agent. */
export const network: DemoPart = {
  hints: ['Open "오피스" while conversations are at work, and pick a chair.'],
  async start({ home }) {
    if (!canRun) return {}
    const bin = managedBin(home, process.platform)
    // Copying does not create missing folders, so the program's folder must exist first.
    await mkdir(path.dirname(bin), { recursive: true })
    await copyFile(NETWORK_PROGRAM, bin)
    const sessions = [{ name: '재고', cwd: '/home/minji/동네 빵집', status: 'busy', doing: '재고를 세는 중' }]
    changeSettings(networkHome(home, {}), {
      team: '동네 빵집',
      person: '사장님',
      peers: [
        { person: '민지', machine: 'minji-pc', label: '계산대 PC', sessions, answer: STOCK },
        { person: '준호', machine: 'junho-pc', label: '창고 PC', answer: BOXES },
      ],
    })
    await serve([networkHome(home, {})])
    return {}
  },

  async seed({ call }, { home }) {
    if (!canRun) return
    // Without `reportMs: 0`, the list below would be read before the agent has asked to be paired.
    changeSettings(networkHome(home, {}), { reportMs: 0 })
    await call('apps.install', { id: 'dispatch' })
    await call('dispatch.pairCode', {})
    // Every agent that waits at this moment is allowed. One that asks later stays pending.
    for (const { id } of (await call('dispatch.list', {})).pending) {
      await call('dispatch.answer', { agent: id, allow: true })
    }
    // From here on reports take 1.5 seconds again, and a further agent is named for the person to
    // pair by hand.
    changeSettings(networkHome(home, {}), { reportMs: 1500, nextAgent: '대구 지점' })
  },

  scenes: canRun ? [askTeammate, checkBranch, handOverWork] : [],
}
