/*
 * Holds the Korean wording of the checks and automations pages, as plain strings or as functions
 * where a title, folder or result is put in.
 */
import { type CheckRunStatus, particle } from '@pelmoria/contract'
import { SCREEN_NAMES } from '../texts/screens'

/**
 * Shared by both objects below, so that the switches read alike.
 */
const toggle = (title: string) => `${title} 켜기`

/**
 * `satisfies` makes the compiler demand a text for each run status, so `checkLine` can look one up
 * by `lastRun.status`.
 */
export const CHECKS_COPY = {
  title: '먼저 챙겨 주기',
  lead: '타모가 정해 둔 때에 먼저 살펴보고 타모 대화에 알려 줘요. 쉬고 있는 빌드 캐시를 지우고 반복된 교훈을 규칙·스킬 파일에 적는 일은 바로 해요. 다른 일은 꼭 먼저 물어봐요.',
  empty: '아직 챙겨 줄 항목이 없어요',
  toggle,
  runNow: '지금 해 보기',
  last: '마지막',
  next: '다음',
  status: {
    running: '하는 중',
    done: '했어요',
    failed: '못 했어요',
    skipped: '건너뛰었어요',
    interrupted: '멈췄어요',
  } satisfies Record<CheckRunStatus, string>,
  briefingAt: '아침 브리핑 시각',
} as const

/**
 * In `examples`, `label` is the button and `text` the sentence it puts in the box. Labels also
 * serve as React keys, so they must differ.
 */
export const AUTOMATIONS_UI = {
  title: SCREEN_NAMES.automations,
  lead: '맡길 일을 말로 적으면 정해진 때(시간 주기, 또는 다른 일이 끝난 뒤)에 타모가 해요. 결과와 승인 요청은 타모 대화로 와요. 지우기처럼 되돌리기 어려운 일은 하기 전에 물어보게 해 두었어요. 프로젝트의 스크립트가 돌리는 자동화도 여기에 함께 보여요.',
  ask: '무엇을 언제 할까요?',
  placeholder: '예: 매주 월요일 아침 9시에 저장공간을 살펴보고 정리할 거리를 알려 줘',
  examples: [
    {
      label: '저장공간 정리',
      text: '매주 월요일 아침 9시에 컴퓨터 저장공간을 살펴보고, 큰 파일·캐시·오래된 다운로드처럼 정리할 거리를 알려 줘',
    },
    {
      label: '보안 점검',
      text: '매주 금요일 저녁 6시에 이 컴퓨터 보안 상태(업데이트, 방화벽, 디스크 암호화, 열린 포트, 로그인 항목)를 점검해 줘',
    },
  ],
  make: '만들기',
  reading: 'AI가 읽는 중… (10–30초)',
  name: '이름',
  trigger: '언제',
  triggerSchedule: '시간 주기',
  triggerAfter: '다른 일이 끝난 뒤',
  schedule: '일정 (cron: 분 시 일 월 요일)',
  after: '어떤 일이 끝난 뒤에',
  noEvents:
    '따를 수 있는 일이 아직 없어요. 프로젝트의 .pelmoria/automations.json에 선언된 일(예: PC 릴리스)만 따를 수 있어요.',
  prompt: '할 일 (타모에게 보내는 말)',
  save: '저장',
  cancel: '취소',
  list: '내 자동화',
  empty: '아직 자동화가 없어요. 위에 맡길 일을 적어 보세요.',
  runNow: '지금 실행',
  edit: '고치기',
  remove: '지우기',
  // The Korean object particle depends on the sound that the title ends in, so it cannot be fixed
  // text.
  removeConfirm: (title: string) =>
    `자동화 '${title}'${particle(title, '를')} 지울까요? 이미 타모에 온 결과는 남아요.`,
  toggle,
  loading: '자동화를 읽는 중…',
  byApp: '앱이 돌려요',
  byScript: (project: string) => `${project} 스크립트가 돌려요`,
  // An empty `detail` drops its separator too: `last('6/1', true, '')` gives `마지막: 6/1 성공`.
  last: (when: string, ok: boolean, detail: string) =>
    `마지막: ${when} ${ok ? '성공' : '실패'}${detail && ` · ${detail}`}`,
  noLast: '마지막: 기록 없음',
  rerun: '다시 하려면',
  rerunHint: (dir: string) => `${dir}에서 돌려요. '지금 실행'은 타모에게 이 명령을 돌려 달라고 보내요.`,
} as const
