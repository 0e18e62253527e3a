/** The site of a maker, to which descriptions and files of products lead. */
export const referenceHost = 'docs.reference.example';
