import { useState } from 'react'
import {
  arrival,
  Button,
  FoldMark,
  HoverPill,
  MessageIcon,
  rovingList,
  Segments,
  Unfold,
  useArrivals,
} from '../kit'
import { Row, Sample } from './sample'

const VIEWS = [
  ['priority', '중요도'],
  ['project', '프로젝트'],
  ['recent', '최근에 쓴 순서'],
] as const
const TALKS = ['여름 휴가 계획', '세금 신고 준비', '발표자료 다듬기', '가게 소개 페이지']

export const Lists = () => {
  const [view, setView] = useState<(typeof VIEWS)[number][0] | undefined>('priority')
  const [talks, setTalks] = useState(TALKS)
  const [current, setCurrent] = useState(TALKS[1])
  const [open, setOpen] = useState(true)
  const step = useArrivals(talks)
  return (
    <Sample title="목록과 움직임">
      <Row>
        <Segments label="보기" options={VIEWS} chosen={view} onChoose={setView} />
        <Button size="sm" variant="ghost" onClick={() => setView(undefined)}>
          선택 풀기
        </Button>
      </Row>
      <div>
        <Row>
          <Button size="sm" variant="ghost" aria-expanded={open} onClick={() => setOpen(!open)}>
            <FoldMark open={open} />
            대화
          </Button>
          <Button
            size="sm"
            variant="ghost"
            onClick={() => setTalks([`새 대화 ${talks.length - 2}`, `새 대화 ${talks.length - 3}`, ...talks])}
          >
            두 개 더하기
          </Button>
        </Row>
        <Unfold open={open}>
          <ul ref={rovingList} className="relative pt-2">
            <HoverPill />
            {talks.map((talk) => (
              <li key={talk} {...arrival(step(talk))}>
                <button
                  type="button"
                  aria-current={talk === current ? 'page' : undefined}
                  onClick={() => setCurrent(talk)}
                  className="pill-row flex h-8 w-full items-center gap-2.5 rounded-lg px-3 text-sm aria-[current=page]:bg-selected"
                >
                  <MessageIcon size={16} className="text-muted-foreground" />
                  {talk}
                </button>
              </li>
            ))}
          </ul>
        </Unfold>
      </div>
    </Sample>
  )
}
