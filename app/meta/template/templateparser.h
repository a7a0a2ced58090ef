// Parses a template into pieces, once for all files.
#pragma once

#include <QString>
#include <vector>

struct TemplateToken;

struct TemplatePiece {
    enum Kind { Text, Counter, Token, GroupStart, GroupEnd };

    Kind kind;
    QString text;  // literal text, or a token's format or property
    const TemplateToken* token = nullptr;
};

typedef std::vector<TemplatePiece> ParsedTemplate;

ParsedTemplate parseTemplate(const QString& text);
