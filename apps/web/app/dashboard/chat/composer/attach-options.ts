import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'

// The filters only steer the picker. Dropped files pass unfiltered, and the server decides what it can read.
const MEMBER_IMAGE_ACCEPT = '.png,.jpg,.jpeg,.heic,.heif,.webp,.gif'
export const MEMBER_FILE_ACCEPT = `.pdf,${MEMBER_IMAGE_ACCEPT},.xlsx,.csv,.tsv,.pptx,.docx,.md,.txt`

export const ATTACH_BUTTON = { label: 'Add a photo or file', icon: SEMANTIC_ICONS['status.attachment'] }

export const ATTACH_OPTIONS = [
  {
    title: 'Photo or image',
    subline: 'Screenshots, whiteboards, business cards',
    icon: SEMANTIC_ICONS['action.attachImage'],
    accept: MEMBER_IMAGE_ACCEPT,
  },
  {
    title: 'File',
    subline: 'PDF, sheet, doc, slides, text, up to 25 MB',
    icon: SEMANTIC_ICONS['status.document'],
    accept: MEMBER_FILE_ACCEPT,
  },
]
