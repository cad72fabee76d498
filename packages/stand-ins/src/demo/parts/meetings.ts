import { writeFile } from 'node:fs/promises'
import path from 'node:path'
import { conversation, prepareMeetings, type Turn, wavOf } from '../../speech'
import type { DemoPart } from '../demo-part'

const SAMPLE = '아침 회의.wav'

const MORNING: Turn[] = [
  ['low', 1, 5],
  ['high', 6.5, 10.5],
  ['low', 12, 16],
  ['high', 17.5, 21],
]

/** Splits speech into short tones, since the browser would remove a steady tone as noise. */
const inSyllables = ([voice, start, end]: Turn): Turn[] =>
  Array.from({ length: Math.floor((end - start) / 0.4) }, (_, n) => [
    voice,
    start + n * 0.4,
    start + n * 0.4 + 0.25,
  ])

let ready = false

/** The meeting app with stand-in speech models, and a microphone with the only two voices that these models know. */
export const meetings: DemoPart = {
  hints: [
    'Open "회의", press "회의 녹음", and after a quarter of a minute "멈추기": the microphone is a file with two voices, which say only "가" and "나". Name one and record again, or put the minutes into the team room.',
  ],

  async start({ home }) {
    const sample = path.join(home, SAMPLE)
    await writeFile(sample, wavOf(conversation(MORNING.flatMap(inSyllables))))
    return { PELMORIA_MICROPHONE_FILE: sample }
  },

  async seed(engine) {
    ready = await prepareMeetings(String(process.env.PELMORIA_USER_DATA)).then(
      () => true,
      () => false, // python3 is missing; installing the app would then download the real models
    )
    if (ready) await engine.call('apps.install', { id: 'meeting' })
  },

  scenes: [
    {
      sentence: '회의록은 어떻게 만들어?',
      shows: 'meetings: a recording becomes minutes, and its voices get names (needs python3)',
      steps: [
        ({ home }) =>
          ready
            ? `왼쪽의 "회의"에서 "회의 녹음"을 누르고 15초쯤 뒤에 멈춰 보세요. 데모의 마이크에는 "가"와 "나"만 말하는 두 사람이 들려요. 화자에게 이름을 붙인 뒤 한 번 더 녹음하면 그 목소리를 알아봐요.\n\n"녹음 파일 가져오기"는 \`${path.join(home, SAMPLE)}\`로 해 볼 수 있어요.`
            : '이 PC에는 python3가 없어서 데모에서 회의록을 만들 수 없어요.',
      ],
      prompts: {
        "You are pelmoria's meeting copilot": ['데모에서는 회의 내용을 읽지 않고 늘 이렇게 답해요.'],
      },
      expected: '그 목소리를 알아봐요',
    },
  ],
}
