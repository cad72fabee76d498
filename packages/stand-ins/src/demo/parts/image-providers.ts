import { IMAGE_DIR } from '@pelmoria/contract'
import { startImageProviders } from '../../image-providers'
import type { DemoPart } from '../demo-part'
import { SECOND_PC } from './devices'

const TOOL = 'mcp__pelmoria-image__image_'
const MODEL = 'openai/gpt-image-1-mini'
const NAME = '딸기 라테'
const ELSEWHERE = '쑥 라테'

const node = (id: string, kind: string, params: object, model?: string) => ({ id, kind, params, model })
const edge = (from: string, to: string, port: string) => ({ from, to, port })

/** A picture that costs money, and its headline and two sizes, which do not. */
const BANNER = {
  title: '딸기 라테 광고',
  nodes: [
    node(
      'photo',
      'generate',
      { prompt: '연분홍 벽 앞에 놓인 딸기 라테 한 잔, 아침 햇살', quality: 'medium' },
      MODEL,
    ),
    node('headline', 'text', { text: '딸기가 반, 우유가 반', y: 0.68, bold: true }),
    node('wide', 'crop', { aspect: '16:9' }),
    node('square', 'output', { name: '정사각형' }),
    node('banner', 'output', { name: '배너' }),
  ],
  edges: [
    edge('photo', 'headline', 'image'),
    edge('headline', 'square', 'image'),
    edge('headline', 'wide', 'image'),
    edge('wide', 'banner', 'image'),
  ],
}

/** The services that make pictures, clips and sounds. They take any key, but Kling only its `KLING_KEY`. */
export const imageProviders: DemoPart = {
  start: async () => (await startImageProviders({ record: false })).env,
  async seed({ call }) {
    for (const id of ['image', 'video'] as const) await call('apps.install', { id })
    // The account's credits pay, since the demo has no keys. A small limit brings the card with the price.
    for (const provider of ['openai', 'google'] as const) {
      await call('image.setKeySource', { provider, source: 'credits' })
    }
    await call('image.setSettings', { conversationCapUsd: 0.01 })
  },
  scenes: [
    {
      sentence: '딸기 라테 광고 이미지를 만들어 줘',
      shows:
        'a generation graph beside the chat, whose price the card names; change its headline and run it again',
      steps: [
        { tool: `${TOOL}graph_create`, input: { name: NAME, graph: BANNER } },
        { tool: `${TOOL}run`, input: { name: NAME } },
        { tool: `${TOOL}results`, input: { name: NAME, wait_seconds: 60 } },
        ({ results }) =>
          `광고 이미지를 두 크기로 만들었어요. 크레딧 ${/cost (\S+)/.exec(results[2] ?? '')?.[1]}를 썼어요.\n\n![배너](<${IMAGE_DIR}/outputs/${NAME}/배너.png>)`,
      ],
      expected: '광고 이미지를 두 크기로 만들었어요.',
    },
    {
      sentence: `쑥 라테 사진은 ${SECOND_PC}에서 만들어 줘`,
      shows: 'another PC of the person is asked, makes the picture and sends it back',
      steps: [
        {
          tool: `${TOOL}graph_create`,
          input: {
            name: ELSEWHERE,
            graph: { nodes: [node('photo', 'generate', { prompt: '쑥 라테 한 잔', quality: 'low' }, MODEL)] },
          },
        },
        { tool: `${TOOL}pcs`, input: {} },
        ({ results }) => ({
          tool: `${TOOL}run`,
          input: { name: ELSEWHERE, on: new RegExp(`${SECOND_PC}: id (\\S+)`).exec(results[1] ?? '')?.[1] },
        }),
        { tool: `${TOOL}results`, input: { name: ELSEWHERE, wait_seconds: 60 } },
        ({ results }) =>
          / done/.test(results[3] ?? '')
            ? `${SECOND_PC}에서 사진을 만들었어요.`
            : `만들지 못했어요: ${results[3]}`,
      ],
      expected: `${SECOND_PC}에서 사진을 만들었어요.`,
    },
  ],
}
