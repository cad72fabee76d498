import { useState } from 'react'
import {
  BusyDot,
  Button,
  buttonClass,
  ExternalIcon,
  IconButton,
  PlusIcon,
  Roll,
  SearchIcon,
  Spinner,
} from '../kit'
import { Row, Sample } from './sample'

const VARIANTS = [
  ['primary', '승인'],
  ['secondary', '다시 시도'],
  ['outline', '거절'],
  ['ghost', '취소'],
  ['danger', '삭제'],
] as const

const STATES = ['대기 중', '파일을 읽는 중', '코드를 고치는 중', '끝났어요']

export const Buttons = () => {
  const [saving, setSaving] = useState(false)
  const [followed, setFollowed] = useState(false)
  const [state, setState] = useState(0)
  return (
    <Sample title="버튼">
      {(['sm', 'md', 'lg', 'xl'] as const).map((size) => (
        <Row key={size}>
          {VARIANTS.map(([variant, label]) => (
            <Button key={variant} variant={variant} size={size}>
              {label}
            </Button>
          ))}
        </Row>
      ))}
      <Row>
        <Button variant="primary" disabled>
          보내기
        </Button>
        <Button loading="저장하는 중">저장</Button>
        <Button variant="ghost" aria-pressed>
          고르기
        </Button>
        <Button>
          <PlusIcon size={14} />새 대화
        </Button>
        <a href="#root" className={buttonClass('outline')}>
          <ExternalIcon size={14} />
          사이트 열기
        </a>
        <IconButton label="찾기">
          <SearchIcon size={16} />
        </IconButton>
        <Spinner className="text-info" />
        <BusyDot label="일하는 중" />
      </Row>
      <Row>
        <Button variant="primary" loading={saving && '저장하는 중'} onClick={() => setSaving(true)}>
          변경 내용 저장
        </Button>
        <Button onClick={() => setSaving(false)}>저장 끝내기</Button>
        <Button onClick={() => setFollowed(!followed)}>
          {followed ? '알림을 받고 있어요' : '알림 받기'}
        </Button>
      </Row>
      <Row>
        <Button size="sm" onClick={() => setState((state + 1) % STATES.length)}>
          다음 상태
        </Button>
        <Roll className="text-sm text-muted-foreground">{STATES[state] ?? ''}</Roll>
      </Row>
    </Sample>
  )
}
