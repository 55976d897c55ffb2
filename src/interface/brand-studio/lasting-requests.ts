/** Paid work whose answer outlives the page that asked for it: opened anew, a brand's page waits for the same one. */
export function lastingRequests<Answer>() {
  const underway = new Map<string, Promise<Answer>>()
  return {
    underwayFor: (brandId: string): Promise<Answer> | null => underway.get(brandId) ?? null,
    follow(brandId: string, request: Promise<Answer>): Promise<Answer> {
      const forget = () => void underway.delete(brandId)
      underway.set(brandId, request)
      request.then(forget, forget)
      return request
    },
  }
}
