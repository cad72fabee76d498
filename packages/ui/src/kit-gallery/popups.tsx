import { useState } from 'react'
import {
  Button,
  ChevronDownIcon,
  Dialog,
  FolderIcon,
  fieldClass,
  GlobeIcon,
  Menu,
  MenuItem,
  Popover,
  usePopup,
} from '../kit'
import { Row, Sample } from './sample'

const MODELS = [
  ['기본 모델', '대화에 맞춰 골라요'],
  ['빠른 모델', '짧은 일에 좋아요'],
] as const

export const Popups = () => {
  const add = usePopup('menu')
  const models = usePopup('menu')
  const search = usePopup('dialog')
  const [model, setModel] = useState(0)
  const [asking, setAsking] = useState(false)
  return (
    <Sample title="메뉴와 대화상자">
      <Row>
        <Button {...add.button}>프로젝트 추가</Button>
        <Menu popup={add} label="프로젝트 추가">
          <MenuItem icon={<FolderIcon size={16} />}>폴더 열기</MenuItem>
          <MenuItem icon={<GlobeIcon size={16} />} disabled>
            주소로 가져오기
          </MenuItem>
          <hr />
          <MenuItem onClick={() => setAsking(true)}>목록에서 닫기…</MenuItem>
        </Menu>

        <Button variant="ghost" {...models.button}>
          {MODELS[model]?.[0]}
          <ChevronDownIcon size={14} />
        </Button>
        <Menu popup={models} label="모델 고르기">
          {MODELS.map(([name, note], index) => (
            <MenuItem key={name} note={note} checked={index === model} onClick={() => setModel(index)}>
              {name}
            </MenuItem>
          ))}
        </Menu>

        <Button variant="ghost" {...search.button}>
          이름 바꾸기
        </Button>
        <Popover popup={search} label="이름 바꾸기" className="flex w-72 gap-2">
          <input className={fieldClass()} aria-label="새 이름" defaultValue="여름 휴가 계획" />
          <Button variant="primary" onClick={search.close}>
            저장
          </Button>
        </Popover>

        <Button variant="outline" onClick={() => setAsking(true)}>
          대화상자 열기
        </Button>
      </Row>
      {asking && (
        <Dialog label="프로젝트를 닫을까요?" onClose={() => setAsking(false)}>
          <h2 className="text-lg font-semibold">프로젝트를 닫을까요?</h2>
          <p className="mt-2 text-muted-foreground">목록에서만 사라져요. 폴더와 파일은 그대로 남아요.</p>
          <div className="mt-5 flex justify-end gap-2">
            <Button onClick={() => setAsking(false)}>취소</Button>
            <Button variant="danger" onClick={() => setAsking(false)}>
              닫기
            </Button>
          </div>
        </Dialog>
      )}
    </Sample>
  )
}
