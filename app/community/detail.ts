/** One pattern of the community library. */
export interface CommunityItem {
  id: string;
  title?: string;
  /** Address of the preview picture. */
  imgUrl?: string;
  w?: number;
  h?: number;
  /** The side of a square pattern. */
  size?: number;
}
