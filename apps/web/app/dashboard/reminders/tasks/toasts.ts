import { toast } from 'sonner'

export const toastSuccess = (message: string) => void toast.success(message, { duration: 2000 })

export const toastFailure = (message: string, description?: string) =>
  void toast.error(message, { duration: 3000, ...(description && { description }) })
