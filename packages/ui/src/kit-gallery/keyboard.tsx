import { useState } from 'react'
import {
  Button,
  FileIcon,
  GlobeIcon,
  IconButton,
  InfoIcon,
  rovingList,
  rovingStrip,
  TrashIcon,
  tooltip,
  XIcon,
} from '../kit'
import { Sample } from './sample'

const TOOLS = [
  ['파일', FileIcon],
  ['브라우저', GlobeIcon],
  ['정보', InfoIcon],
] as const

const NOTES = [
  '장보기',
  '회의록',
  '이름이 너무 길어서 한 줄에 다 들어가지 않는 메모는 말풍선이 끝까지 읽어 줘요',
]

export const Keyboard = () => {
  const [open, setOpen] = useState<string>()
  const [notes, setNotes] = useState(NOTES)
  return (
    <Sample title="키보드와 말풍선">
      <div ref={rovingStrip} role="tablist" aria-label="도구" className="flex gap-1">
        {TOOLS.map(([name, Icon]) => (
          <IconButton
            key={name}
            role="tab"
            label={name}
            aria-selected={name === open}
            onClick={() => setOpen(name)}
          >
            <Icon size={16} />
          </IconButton>
        ))}
      </div>
      {open && <Panel key={open} name={open} onClose={() => setOpen(undefined)} />}
      <ul ref={rovingList} aria-label="메모 목록" className="max-w-80">
        {notes.map((note) => (
          <li key={note} className="flex">
            <Button variant="ghost" {...tooltip(note)} className="min-w-0 flex-1 justify-start">
              <span className="truncate">{note}</span>
            </Button>
            <IconButton
              label={`${note} 지우기`}
              onClick={() => setNotes(notes.filter((one) => one !== note))}
            >
              <TrashIcon size={14} />
            </IconButton>
          </li>
        ))}
      </ul>
    </Sample>
  )
}

const Panel = ({ name, onClose }: { name: string; onClose: () => void }) => (
  <div className="flex items-center justify-between rounded-xl border py-1 pr-1 pl-3 text-sm">
    {name}
    <IconButton label={`${name} 닫기`} onClick={onClose}>
      <XIcon size={16} />
    </IconButton>
  </div>
)
