/*
 * Scripts the making of a short film from a storyboard: the agent submits the story, starts the
 * run, waits for the results and reports how far it got. Before that, starting stores a
 * placeholder key for the video provider, in a vault inside the demo's data folder. The closing
 * sentence depends on the text of the third tool result.
 */
import path from 'node:path'
import { IMAGE_DIR } from '@pelmoria/contract'
import { keychainSealer } from '@pelmoria/desktop/keychain-sealer'
import { safeStorageVault } from '@pelmoria/engine'
import { joinKeychain } from '../../keychain'
import type { DemoPart } from '../demo-part'
import { CHEAP_MODEL, PHOTO } from './image-providers'

const TOOL = 'mcp__pelmoria-image__'
const NAME = '딸기 라테 영상'

/**
 * Each shot gets the same scene, a length of 3 seconds and the character, so the three add up to 9
 * seconds. The character is named by the id of its card, and the two must stay equal.
 */
const STORY = {
  title: '딸기 라테 소개 영상',
  style: '아침 햇살, 부드러운 색',
  aspect: '1:1',
  output: '영상',
  keyframe: { model: CHEAP_MODEL, params: { quality: 'low' } },
  video: { model: 'byteplus/seedance-1-0-pro-250528', params: { resolution: '480p' } },
  cards: [
    {
      id: 'latte',
      role: 'character',
      name: '딸기 라테',
      description: '딸기를 얹은 분홍빛 라테 한 잔',
      refs: [PHOTO],
    },
  ],
  shots: [
    { action: '창가 탁자에 딸기 라테 한 잔이 놓여 있어요', size: 'wide', move: 'dolly_in' },
    { action: '우유가 딸기 사이로 천천히 번져요', size: 'close_up', move: 'static' },
    {
      action: '손이 잔을 들어 올려요',
      dialogue: '오늘은 딸기가 반이에요',
      size: 'medium',
      move: 'pan_right',
    },
  ].map((shot) => ({ ...shot, scene: 1, duration: 3, characters: ['latte'] })),
}

/** A film with three shots. Credits cannot pay for videos, so the person's key is already stored. */
export const stories: DemoPart = {
  async start({ data }) {
    // The keychain is set up before the vault that seals its keys through it. The key is stored
    // under the prefix of the video model's name.
    await joinKeychain(process.env)
    const keys = safeStorageVault(path.join(data, 'image-keys.json'), keychainSealer('pelmoria'))
    await keys.ready()
    keys.set('byteplus', 'any-key-will-do')
    return {}
  },
  scenes: [
    {
      sentence: '딸기 라테 소개 영상을 만들어 줘',
      shows: 'a film of three shots, which you can rewrite beside the chat (joining them needs ffmpeg)',
      steps: [
        { tool: `${TOOL}video_story`, input: { name: NAME, story: STORY } },
        { tool: `${TOOL}image_run`, input: { name: NAME } },
        { tool: `${TOOL}image_results`, input: { name: NAME, wait_seconds: 120 } },
        ({ results: [, , run = ''] }) => {
          // Success is checked first, so a finished run counts as done even if its text mentions
          // ffmpeg. The angle brackets keep the link whole, since the film's name contains spaces.
          if (run.includes('": done'))
            return `컷 세 개를 이어 영상을 만들었어요.\n\n![소개 영상](<${IMAGE_DIR}/outputs/${NAME}/영상.mp4>)`
          return run.includes('ffmpeg')
            ? '컷 세 개를 만들었어요. 하나로 이으려면 ffmpeg가 필요해요: "앱"의 VideoPelmoria에서 설치하고 다시 실행하면, 만든 컷은 그대로 써요.'
            : `끝까지 만들지 못했어요.\n\n${run}`
        },
      ],
      expected: '컷 세 개를 이어 영상을 만들었어요.',
    },
  ],
}
