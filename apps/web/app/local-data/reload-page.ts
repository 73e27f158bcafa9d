/** The page begins anew. What is saved stays. */
export const reloadPage = () => location.reload()
