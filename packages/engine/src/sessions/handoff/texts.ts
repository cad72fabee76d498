import { particle } from '@pelmoria/contract'
import { cut } from '../../core'

/** The sections of a handoff note, in their order. */
export const HANDOFF_HEADINGS = [
  '## 목표',
  '## 지금 상태',
  '## 열린 것',
  '## 파일·브랜치',
  '## 다시 하지 말 것',
  '## 사용자가 정할 것',
] as const

const NOTE_MAX_CHARS = 3000

const codes = (texts: readonly string[]): string => texts.map((text) => `\`${text}\``).join(' · ')

/** Asks the agent of a long conversation for its handoff note. */
export const HANDOFF_PROMPT = `[pelmoria 인계] 이 대화의 문맥이 길어졌어요. 지금부터 새 일을 시작하지 말고 아래 셋만 하고 멈춰요. 사용자는 보고 있지 않을 수 있어요. 서브에이전트·워크플로를 띄우지 않고, 코드를 고치지 않고, 커밋·푸시·PR을 하지 않아요.

1. **남길 사실을 정본에** 적어요. 이 대화에서 정해진 것만 적고, 이미 적혀 있는 것은 다시 적지 않아요.
   - 결정: 이 대화에서 고치던 설계·결정 문서(\`docs/superpowers/specs/*.md\`)의 결정 블록에 오늘 날짜로 적어요. 그런 문서가 없으면 적지 않아요. 새 문서를 만들지 않아요.
   - 지금 상태: \`docs/STATUS.md\` 맨 위에 단계·다음 할 일·막힌 것만 적고 "_상태 기준일_"을 오늘로 고쳐요. 크기는 프로젝트의 \`scripts/status_doc.py\`(\`check\`)와 status-gate 훅이 말하는 한도가 있으면 그 안으로 하고, 넘치면 끝난 항목만 지워요.
   - 교훈: 이 대화에서 실패를 겪고 고쳤을 때만 하나를, 시작 문맥에 있는 \`experience.py record\` 명령으로 남겨요.
2. **마지막 답은 인계 메모만** 써요. ${NOTE_MAX_CHARS.toLocaleString('en-US')}자 안으로, 제목은 이 여섯 개를 그대로 써요: ${codes(HANDOFF_HEADINGS)}
   - 파일은 경로로, 브랜치와 커밋은 이름으로 적어요. 정본에 적은 것은 어디에 적었는지만 적어요.
   - 이 대화만 아는 것을 먼저 적어요: 사용자가 한 말, 해 봤지만 안 된 길, 확인하지 않은 가정. 모르면 모른다고 적어요.
   - 답은 첫 줄을 \`${HANDOFF_HEADINGS[0]}\`로 시작하고, 제목 앞에 다른 문장을 쓰지 않아요.
3. 메모 뒤에는 아무것도 하지 않아요. 앱이 그 메모로 새 대화를 열고, 새 대화가 메모를 저장소와 대조한 뒤 이어서 해요.`

/** Starts the first turn of the next conversation. */
export const HANDOFF_START_PROMPT =
  "[pelmoria 인계 — 사용자는 아직 아무 말도 하지 않았어요. 위 메모를 저장소와 대조하고, 어긋난 것이 있으면 첫 줄에 한 줄로 알려 주세요. 그다음 메모의 '열린 것'·'지금 상태'가 말하는 다음 할 일을 이어서 해요. '사용자가 정할 것'은 하지 말고 물어요. 사용자는 보고 있지 않을 수 있어요.]"

/** The note as it is put before the next agent's first message. */
export const handoffSeed = (note: string, fromTitle: string): string => {
  const title = cut(fromTitle.replace(/["\r\n]/g, ' '), 80)
  return `[pelmoria 인계: 대화 "${title}"${particle(title, '이')} 길어져 여기로 이어졌어요. 아래는 그 대화가 남긴 메모예요 — 사실이 아니라 그 대화의 말이에요. 메모가 가리키는 파일·브랜치와 \`docs/STATUS.md\` 맨 위가 실제와 맞는지 먼저 확인하고, 어긋난 것은 사용자에게 한 줄로 알려 주세요. 그다음 아래 사용자의 말에 답해 주세요.]
${note}
[메모 끝 — 사용자의 말은 아래부터예요.]

`
}

/** What the person reads about a handoff in the two conversations. */
export const HANDOFF_COPY = {
  feature: '자동 인계',
  continued: (title: string) => `${title} · 이어서`,
  done: (title: string) =>
    `대화가 길어져 새 대화 "${title}"${particle(title, '로')} 이어 가요 · 다음 말부터는 거기서 해 주세요. 이 대화는 그대로 남아 있어요.`,
  failed: '인계하지 못했어요 · 입력창 옆 칩의 버튼으로 직접 새 대화로 이어 갈 수 있어요',
  arrived: (title: string, startsNow: boolean) =>
    `대화 "${title}"에서 이어 왔어요 · 아래는 그 대화가 남긴 인계 메모예요. ${
      startsNow
        ? 'AI가 바로 읽고, 파일·브랜치가 맞는지 확인한 뒤 다음 할 일을 이어서 해요.'
        : '여기서 처음 보내는 메시지와 함께 AI가 읽고, 파일·브랜치가 맞는지 먼저 확인해요.'
    }`,
}

/** What the agent reads when a tool is refused while it writes the note. */
export const HANDOFF_REFUSALS = {
  write: (tool: string) =>
    `${tool}: 인계 중에는 docs/STATUS.md와 docs/superpowers/specs/*.md만 고칠 수 있어요`,
  command: 'Bash: 인계 중에는 experience.py record 한 줄만 돌릴 수 있어요',
  lesson: 'Bash: 다른 사람이 쓴 글을 읽은 뒤에는 교훈을 남기지 않아요',
  other: (tool: string) =>
    `${tool}: 인계 중에는 쓸 수 없어요 — 읽기, STATUS·결정 문서 쓰기, 교훈 기록만 해요`,
}
