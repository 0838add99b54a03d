/** A folder of the inspiration reader, as its feed server lists it. */
export interface InspirationCategory {
  id: number;
  title: string;
}

export interface InspirationFeed {
  id: number;
  title: string;
  feed_url: string;
  site_url: string;
  category?: InspirationCategory;
}
