import { writeFile } from 'node:fs/promises'
import path from 'node:path'
import { conversation, readyMeetings, wavOf } from '../../speech'
import type { DemoPart } from '../demo-part'

const SAMPLE = '아침 회의.wav'

const MORNING = conversation([
  ['low', 1, 8],
  ['high', 9, 15],
  ['low', 16, 20],
  ['high', 21, 24],
])

let ready = false

/** The meeting app with stand-in speech models, and a recording in the only two voices that they know. */
export const meetings: DemoPart = {
  async seed(engine, { home }) {
    await writeFile(path.join(home, SAMPLE), wavOf(MORNING))
    ready = await readyMeetings(String(process.env.PELMORIA_USER_DATA)).then(
      () => true,
      () => false, // no python3; installing the app would then download the real models
    )
    if (ready) await engine.call('apps.install', { id: 'meeting' })
  },

  scenes: [
    {
      sentence: '회의록은 어떻게 만들어?',
      shows: 'meetings: a sample recording becomes minutes, and its voices get names (needs python3)',
      steps: [
        ({ home }) =>
          ready
            ? `왼쪽의 "회의"에서 "녹음 파일 가져오기"로 \`${path.join(home, SAMPLE)}\`를 골라 보세요. 화자에게 이름을 붙인 뒤 한 번 더 가져오면 그 목소리를 알아봐요.\n\n"회의 녹음"은 진짜 마이크로 녹음하지만, 데모의 모델은 말 대신 이 파일의 두 음만 알아들어요.`
            : '이 PC에는 python3가 없어서 데모에서 회의록을 만들 수 없어요.',
      ],
      prompts: {
        "You are pelmoria's meeting copilot": ['데모에서는 회의 내용을 읽지 않고 늘 이렇게 답해요.'],
      },
      expected: '그 목소리를 알아봐요',
    },
  ],
}
