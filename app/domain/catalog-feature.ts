type Name = 'images' | 'pinout' | 'description' | 'models';

/** A feature by which listings are filtered, such as "has photos". */
export class CatalogFeature {
  static readonly images = new CatalogFeature('images', 'has_images', 'عکس‌دار');
  static readonly pinout = new CatalogFeature('pinout', 'has_pinout', 'دارای پین‌آوت');
  static readonly description = new CatalogFeature('description', 'has_description', 'دارای توضیحات کامل');
  static readonly models = new CatalogFeature('models', 'has_models', 'دارای مدل');

  static readonly values: readonly CatalogFeature[] = [
    CatalogFeature.images,
    CatalogFeature.pinout,
    CatalogFeature.description,
    CatalogFeature.models,
  ];

  readonly name: Name;
  /** The request parameter, and the product's own key for the same flag. */
  readonly parameter: string;
  readonly label: string;

  private constructor(name: Name, parameter: string, label: string) {
    this.name = name;
    this.parameter = parameter;
    this.label = label;
  }

  toString(): string {
    return `CatalogFeature.${this.name}`;
  }
}
