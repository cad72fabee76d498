/**
 * Supplies the words for the workflow, code and beta modes, nested by mode and not spread into
 * `UI`, so that names such as `running` or `failed` can repeat between modes. Workflow and code
 * mode share `SETTINGS`, and their hints describe the same cycle: a press leads from off to auto,
 * from auto to on, and from on back to off. A change to that order has to be made in the hints of
 * both.
 */
const SETTINGS = { off: '끔', on: '켬', auto: '자동' }

/** The words of the modes beside the message box, and of workflows. */
export const modeTexts = {
  workflow: {
    tab: '워크플로',
    mode: '워크플로 모드',
    modeOn: '워크플로 모드 켜짐 — 큰 작업은 여러 에이전트가 나눠 해요. 사용량이 많이 들어요.',
    modeOff: '워크플로 모드 — 켜면 큰 작업을 여러 에이전트가 나눠 해요',
    modeFailed: '워크플로 모드를 바꾸지 못했어요',
    setting: SETTINGS,
    nowOn: '·켜짐',
    nowOff: '·꺼짐',
    autoOn: '워크플로 모드 자동·켜짐 — AI가 큰 작업이라 켰어요. 누르면 켬',
    autoOff: '워크플로 모드 자동·꺼짐 — 큰 병렬 작업일 때 AI가 스스로 켜고 꺼요. 누르면 켬',
    offNext: '워크플로 모드 끔 — 누르면 자동',
    onNext: '워크플로 모드 켬 — 큰 작업은 여러 에이전트가 나눠 해요. 사용량이 많이 들어요. 누르면 끔',
    running: '진행 중',
    done: (n: number) => `완료 ${n}`,
    // Finished agents come first, then the total: 2 and 5 give `에이전트 2/5`.
    agents: (done: number, all: number) => `에이전트 ${done}/${all}`,
    // `i` is printed unchanged, so it has to count from 1 for the last of three phases to read
    // `3/3 단계`.
    phase: (i: number, n: number, title: string) => `${i}/${n} 단계 · ${title}`,
    status: { running: '진행 중', done: '끝남', failed: '실패', stopped: '멈춤' },
    agent: { waiting: '대기', running: '진행 중', done: '끝남', failed: '실패', stopped: '멈춤' },
    outside: '단계 밖',
    open: '워크플로 자세히 보기',
  },

  codeMode: {
    mode: '코드 모드',
    off: '코드 모드 (실험) — 켜면 AI가 도구를 코드로 묶어 실행해요. 대화를 시작하기 전에만 바꿀 수 있어요',
    on: '코드 모드 켜짐 (실험) — 첫 메시지를 보내면 이 대화는 계속 코드 모드예요',
    running: '코드 모드로 도는 대화예요 — 시작한 뒤에는 바꿀 수 없어요',
    checking: '코드 모드를 요청한 대화예요 — 켜졌는지는 첫 답이 끝나면 보여요',
    refused: '코드 모드를 요청했지만 Claude Code가 켜지 않았어요 (모델·로그인 방식에 따라 켜지지 않아요)',
    failed: '코드 모드를 바꾸지 못했어요',
    setting: SETTINGS,
    offNext: '코드 모드 끔 (실험) — 누르면 자동. 대화를 시작하기 전에만 바꿀 수 있어요',
    autoNext: '코드 모드 자동 (실험) — 첫 메시지가 코드를 쓰거나 고치는 일이면 켜요. 누르면 켬',
    onNext: '코드 모드 켬 (실험) — 첫 메시지를 보내면 이 대화는 계속 코드 모드예요. 누르면 끔',
    autoOn: '코드 모드 자동·켜짐 — 첫 메시지를 보고 켰어요. 시작한 뒤에는 바꿀 수 없어요',
    // Puts a fixed prefix before a state text that the caller has already chosen, so `state`
    // should not repeat that the mode is automatic.
    isAutoOn: (state: string) => `자동·켜짐 — ${state}`,
    judging: '코드 모드 자동·판단 중 — 첫 메시지가 코드 작업인지 보고 있어요 (몇 초)',
    isJudging: '자동·판단 중',
    isAutoOff: '자동·꺼짐',
    autoOff: {
      judged:
        '코드 모드 자동·꺼짐 — 첫 메시지가 코드 작업이 아니라서 켜지 않았어요. 시작한 뒤에는 바꿀 수 없어요',
      failed:
        '코드 모드 자동·꺼짐 — 첫 메시지를 판단하지 못해서(오류·시간 초과) 켜지 않았어요. 시작한 뒤에는 바꿀 수 없어요',
      'not-person':
        '코드 모드 자동·꺼짐 — 첫 메시지가 이 대화에서 직접 쓴 글이 아니라서(팀원·다른 세션·스레드·자동화) 판단하지 않았어요. 시작한 뒤에는 바꿀 수 없어요',
      'old-cli': '코드 모드 자동·꺼짐 — 이 PC의 Claude Code가 코드 모드를 켤 수 없어서 판단하지 않았어요',
      restarted:
        '코드 모드 자동·꺼짐 — 첫 메시지를 판단하는 중에 앱이 다시 시작돼서 판단하지 않았어요. 시작한 뒤에는 바꿀 수 없어요',
      started:
        '코드 모드 자동·꺼짐 — 이 대화는 이미 코드 모드 없이 시작돼 있어서 판단하지 않았어요. 시작한 뒤에는 바꿀 수 없어요',
      unknown: '코드 모드 자동·꺼짐 — 이 대화는 코드 모드 없이 시작했어요. 시작한 뒤에는 바꿀 수 없어요',
    },
  },

  beta: {
    label: '베타',
    off: '베타 꺼짐 — 켜면 이 대화가 여는 스레드의 라우팅을 기록해요. 첫 말을 보내면 바꿀 수 없어요',
    on: '베타 켜짐 — 첫 말을 보내면 바꿀 수 없어요',
    locked: '베타 대화예요 — 이 대화가 여는 스레드의 라우팅을 기록해요',
    failed: '베타를 바꾸지 못했어요',
  },
} as const
