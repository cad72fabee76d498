import { useState } from 'react'
import { ago, Badge, Button, EmptyState, FailedState, InlineConfirm, LoadingState, Notice } from '../kit'
import { Sample } from './sample'

export const Feedback = () => (
  <Sample title="알림과 상태">
    <div className="flex flex-col gap-2">
      <Notice tone="quiet">{ago(0, 180_000)}에 확인했어요</Notice>
      <Notice tone="waiting">브라우저에서 로그인을 마쳐 주세요</Notice>
      <Notice tone="failed">저장하지 못했어요 · 다시 눌러 주세요</Notice>
      <Notice tone="done">설치했어요</Notice>
    </div>
    <div className="flex gap-2">
      <Badge tone="quiet">꺼짐</Badge>
      <Badge tone="waiting">로그인 필요</Badge>
      <Badge tone="failed">연결 실패</Badge>
      <Badge tone="done">연결됨</Badge>
    </div>
    <div className="flex divide-x rounded-xl border">
      <EmptyState action={<Button>계정 더하기</Button>}>아직 계정이 없어요</EmptyState>
      <LoadingState />
      <FailedState detail="연결이 끊겼어요" onRetry={() => {}}>
        불러오지 못했어요
      </FailedState>
    </div>
    <Asking />
  </Sample>
)

const Asking = () => {
  const [open, setOpen] = useState(false)
  const close = () => setOpen(false)
  return (
    <div className="flex flex-col gap-2">
      <Button className="self-start" onClick={() => setOpen(true)}>
        묻고 나서 설치
      </Button>
      {open && (
        <InlineConfirm label="설치 확인" confirmLabel="설치하기" onAgree={close} onCancel={close}>
          이 PC의 사용자 도구 폴더에 설치해요.
        </InlineConfirm>
      )}
    </div>
  )
}
