import { copyFile, mkdir } from 'node:fs/promises'
import { createRequire } from 'node:module'
import path from 'node:path'
import { IMAGE_DIR } from '@pelmoria/contract'
import { startImageProviders } from '../../image-providers'
import type { DemoPart } from '../demo-part'
import { SECOND_PC } from './devices'

const TOOL = 'mcp__pelmoria-image__image_'
const NAME = '딸기 라테'
const ELSEWHERE = '쑥 라테'

export const CHEAP_MODEL = 'openai/gpt-image-1-mini'
/** This photo is in the sample project and in the assistant's folder. */
export const PHOTO = '딸기 라테.png'

const node = (id: string, kind: string, params: object, model?: string) => ({ id, kind, params, model })
const edge = (from: string, to: string, port = 'image') => ({ from, to, port })

/**
 * Places the photo without its background in front of three generated scenes, with a headline. Only the scenes cost
 * money.
 */
const ADS = {
  title: '딸기 라테 광고 3안',
  nodes: [
    node('photo', 'input', { path: PHOTO }),
    node('shape', 'mask', { source: 'subject', feather: 1 }),
    node('cup', 'cutout', {}),
    node(
      'scenes',
      'generate',
      { prompt: '딸기 라테 광고의 배경, 아침 언덕, 잔이 설 빈 자리', n: 3, quality: 'low' },
      CHEAP_MODEL,
    ),
    node('ad', 'composite', { layer1: { x: 0.5, y: 0.64, scale: 0.66 } }),
    node('headline', 'text', {
      text: '딸기가 반, 우유가 반',
      y: 0.13,
      size: 0.085,
      bold: true,
      outline: '#a02c42',
    }),
    node('save', 'output', { name: '광고' }),
  ],
  edges: [
    edge('photo', 'shape'),
    edge('photo', 'cup'),
    edge('shape', 'cup', 'mask'),
    edge('scenes', 'ad', 'base'),
    edge('cup', 'ad', 'layer1'),
    edge('ad', 'headline'),
    edge('headline', 'save'),
  ],
}

/**
 * The services that generate pictures, videos and sounds. They accept any key, except Kling, which needs `KLING_KEY`.
 */
export const imageProviders: DemoPart = {
  async start() {
    const { env, switches } = await startImageProviders({ record: false })
    switches.rounds = 1 // a video is ready at the second status request, after ten seconds
    return env
  },
  async seed({ call }, { project, assistant }) {
    for (const id of ['image', 'video'] as const) await call('apps.install', { id })
    // Pictures are paid with the account's credits. The low limit makes the approval card with the price appear.
    for (const provider of ['openai', 'google'] as const) {
      await call('image.setKeySource', { provider, source: 'credits' })
    }
    await call('image.setSettings', { conversationCapUsd: 0.01 })
    const photo = createRequire(import.meta.url).resolve('@pelmoria/stand-ins/sample-latte.png')
    for (const dir of [project, assistant]) {
      await mkdir(dir, { recursive: true })
      await copyFile(photo, path.join(dir, PHOTO))
    }
  },
  scenes: [
    {
      // The screens suggest this with a purpose in front, such as "광고". The demo finds the sentence anywhere in a
      // message.
      sentence: '이미지 3안 만들어 줘',
      shows:
        'a photo before three drawn scenes, whose price the card names; move the cup or change the headline beside the chat, and run it again for nothing',
      steps: [
        { tool: `${TOOL}graph_create`, input: { name: NAME, graph: ADS } },
        { tool: `${TOOL}run`, input: { name: NAME } },
        { tool: `${TOOL}results`, input: { name: NAME, wait_seconds: 60 } },
        ({ results }) => {
          const pictures = [1, 2, 3].map((n) => `![${n}안](<${IMAGE_DIR}/outputs/${NAME}/광고-${n}.png>)`)
          return [
            `광고를 3안으로 만들었어요. 크레딧 ${/cost (\S+)/.exec(results[2] ?? '')?.[1]}를 썼어요. 데모라서 배경은 진짜 모델 대신 간단한 그림이에요.`,
            ...pictures,
          ].join('\n\n')
        },
      ],
      expected: '광고를 3안으로 만들었어요.',
    },
    {
      sentence: `쑥 라테 사진은 ${SECOND_PC}에서 만들어 줘`,
      shows: 'another PC of the person is asked, makes the picture and sends it back',
      steps: [
        {
          tool: `${TOOL}graph_create`,
          input: {
            name: ELSEWHERE,
            graph: {
              nodes: [node('photo', 'generate', { prompt: '쑥 라테 한 잔', quality: 'low' }, CHEAP_MODEL)],
            },
          },
        },
        { tool: `${TOOL}pcs`, input: {} },
        ({ results }) => ({
          tool: `${TOOL}run`,
          input: { name: ELSEWHERE, on: new RegExp(`${SECOND_PC}: id (\\S+)`).exec(results[1] ?? '')?.[1] },
        }),
        { tool: `${TOOL}results`, input: { name: ELSEWHERE, wait_seconds: 60 } },
        ({ results }) =>
          results[3]?.includes('": done')
            ? `${SECOND_PC}에서 사진을 만들었어요.`
            : `만들지 못했어요: ${results[3]}`,
      ],
      expected: `${SECOND_PC}에서 사진을 만들었어요.`,
    },
  ],
}
