/** `Object.assign` for records of one type: it takes no names that the record doesn't have. */
export const update = <Target extends object>(target: Target, changes: Partial<NoInfer<Target>>): Target =>
  Object.assign(target, changes);
