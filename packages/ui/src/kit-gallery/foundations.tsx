import { classes, tooltip } from '../kit'
import * as icons from '../kit/icons'
import { Sample } from './sample'

export const Icons = () => (
  <Sample title="아이콘">
    <ul className="grid grid-cols-8 gap-1">
      {Object.entries(icons).map(([name, Icon]) => (
        <li key={name} {...tooltip(name)} className="grid h-12 place-items-center rounded-lg hover:bg-muted">
          <Icon size={20} />
        </li>
      ))}
    </ul>
  </Sample>
)

const SIZES = [
  ['text-xl font-semibold', '화면 제목 18'],
  ['text-lg font-semibold', '카드 제목과 큰 버튼 15'],
  ['text-base', '본문 14 — 폴더 하나를 프로젝트로 열면 그 폴더에서 AI가 일해요. 끝나면 알려 드릴게요.'],
  ['text-sm font-medium', '버튼과 줄 13'],
  ['text-xs text-muted-foreground', '덧붙이는 말 12 · 3분 전'],
] as const

export const Type = () => (
  <Sample title="글자">
    {SIZES.map(([look, text]) => (
      <p key={look} className={look}>
        {text}
      </p>
    ))}
  </Sample>
)

const FILLS = [
  ['bg-ground', 'ground'],
  ['bg-background', 'background'],
  ['bg-muted', 'muted'],
  ['bg-selected', 'selected'],
  ['bg-accent', 'accent'],
  ['bg-accent-soft', 'accent-soft'],
] as const

const WORDS = [
  ['text-foreground', '글자'],
  ['text-muted-foreground', '둘째 줄'],
  ['text-accent-text', '강조'],
  ['text-info', '일하는 중'],
  ['text-warning', '기다려요'],
  ['text-danger', '실패했어요'],
  ['text-success', '끝났어요'],
] as const

export const Colors = () => (
  <Sample title="색">
    <ul className="grid grid-cols-6 gap-2">
      {FILLS.map(([look, name]) => (
        <li key={name} className="text-xs text-muted-foreground">
          <div className={classes('mb-1 h-10 rounded-lg border border-border', look)} />
          {name}
        </li>
      ))}
    </ul>
    <p className="flex flex-wrap gap-4 text-sm font-medium">
      {WORDS.map(([look, text]) => (
        <span key={look} className={look}>
          {text}
        </span>
      ))}
    </p>
  </Sample>
)
